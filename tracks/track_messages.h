// What the windows that show tracks know of each other: some handles, and their messages; wParam is the track number.
#pragma once

#include "platform/messages.h"

inline HWND gTrackControlsWindow = nullptr;    // the row of buttons under the map
inline HWND gReplayStatusPanel = nullptr;      // REPLAYSTATUS
inline HWND gTrackCommStatusWindow = nullptr;  // TRACKQSTAT

constexpr UINT kShowTrackMessage = WM_USER + 102;
constexpr UINT kTrackStartedMessage = WM_USER + 103;
constexpr UINT kTrackStoppedMessage = WM_USER + 104;
constexpr UINT kTrackChangedMessage = WM_USER + 105;  // track -1: the set of tracks changed

// Posted as WM_COMMAND to the track status window when the data of its track changed.
constexpr int kRefreshTrackStatusCommand = 1595;
