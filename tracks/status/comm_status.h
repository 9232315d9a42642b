// TRACKQSTAT: the active tracks, each with a little man who walks while its positions come in.
#pragma once

#include "platform/types.h"

// It hears of every NotifyTrackActionWindow, and of every fix.
inline HWND gTrackCommStatusWindow = nullptr;
