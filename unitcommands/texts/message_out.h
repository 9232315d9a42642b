// The window in which the operator writes a text for a unit.
#pragma once

#include <string>

#include "platform/types.h"

// It is closed when the track tables are discarded, so its track is always valid.
inline HWND gMessageOutWindow = nullptr;

// The last distress text as it was typed; the window opens with it.
inline std::string gLastEmergencyText;

// Opens the window for the track, unless it is open.
void OpenMessageOutWindow(int track);
// What the operator is writing, behind the name of its vehicle.
std::string WrittenText();
