// The window that lists the lines calling at a bus stop, each with its soonest arrival.
#pragma once

#include "platform/types.h"

inline bool gHideLinesWithoutEstimate = false;  // until the window closes
inline HWND gStopInfoWindow{};

// Opens the window for the stop at the marked point. Returns whether there is one.
bool ShowStopInfo();
void RefreshStopInfoLines();
