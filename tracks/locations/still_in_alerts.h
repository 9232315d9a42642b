// STILLINALERTS: the vehicles that have stayed in a region for longer than it allows.
#pragma once

#include "model/track_types.h"

inline HWND gStillInAlertsWindow = nullptr;

// Opens the window if need be, without taking the keyboard, and lists the track at its current fix unless it is listed.
void AddStillInAlertsRow(int track);

// These do nothing for a track that is not listed.
void UpdateStillInAlertsRow(int track, const PositionFix& fix);
void RemoveStillInAlertsRow(int track, bool closeWhenEmpty);
