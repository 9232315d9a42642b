// The windows that start and stop single tracks: the list of all tracks, and the own vehicle.
#pragma once

#include "platform/types.h"

inline HWND gTrackActionWindow = nullptr;  // TRACKACTION
inline HWND gSelfTrackWindow = nullptr;    // SELFTRACK

// Tells those of the two that are open that the link or the receiver of a track changed; -1 for the set of tracks.
void NotifyTrackActionWindow(int track);

void RegisterTrackActionWindows();
