// The list of the units nearest to the marked point.
#pragma once

#include "platform/window.h"

inline HWND gNearestWindow{};

// Tells that window that a unit has moved.
inline constexpr UINT kMsgRefreshNearest = WM_USER + 127;

// Sends that message when the window is open.
void RefreshNearestUnits();

void OpenFindNearestDialog();

void RegisterNearestUnits();
