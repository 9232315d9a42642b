// Opens the windows that work on tracks.
#pragma once

#include "platform/types.h"

// Brings up the control window that suits the way the track is fed.
void OpenTrackControl(HWND owner, int track);
bool HasTrackControl(int track);

// The open one among the windows that show a unit's settings; null when there is none.
HWND FindUnitConfigWindow();

// Brings the reports program to the front, or starts it.
void OpenReportsProgram();
