// Dated notes on a track: the texts in "<name>.dat", their times in "<name>.inf".
#pragma once

#include <string>

#include "platform/types.h"

// False, after a message box over `owner`, when the note could not be stored.
bool AppendTrackNote(HWND owner, int track, uint32_t time, const std::string& text);

// Asks the operator for a note on the track's present position and stores it.
void AskForTrackNote(HWND owner, int track);
