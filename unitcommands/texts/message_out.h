// The window in which the operator writes a text for a unit.
#pragma once

#include <string>

#include "platform/types.h"

// The window is closed when the track tables are discarded, so its track is always valid.
inline HWND gMessageOutWindow = nullptr;
inline int gMessageOutTrack = -1;

// The last distress text as it was typed; the window opens with it.
inline std::string gLastEmergencyText;

inline bool gShortLineOption = false;  // the units' displays have 20 characters a line instead of 37
inline bool gOperatorMode = false;     // a distress text goes out as an ordinary long text

// Opens the window for the track, unless it is open.
void OpenMessageOutWindow(int track);
