// Window messages among the windows that show tracks; wParam is the track number.
#pragma once

#include "platform/messages.h"

constexpr UINT kShowTrackMessage = WM_USER + 102;
constexpr UINT kTrackStartedMessage = WM_USER + 103;
constexpr UINT kTrackStoppedMessage = WM_USER + 104;
constexpr UINT kTrackChangedMessage = WM_USER + 105;  // track -1: the set of tracks changed
constexpr UINT kLinkStatesMessage = WM_USER + 106;    // any track's link may have changed

// Posted as WM_COMMAND to the track status window when the data of its track changed.
constexpr int kRefreshTrackStatusCommand = 1595;
