// The list of the units nearest to the marked point.
#pragma once

#include "platform/window.h"

inline HWND gNearestWindow{};

// Tells that window that a unit has moved.
inline constexpr UINT kMsgRefreshNearest = WM_USER + 127;

// Posts that message when the window is open, once for a burst of calls.
void RefreshNearestUnits();

// Marks and centres the newest fix of the unit and asks it for a new one; nothing for a track without a fix.
void ShowAndPollUnit(int track);

void RegisterNearestUnits();
