// Replaying the history of a history track, and the windows that steer it.
//
// The rate of a replay is kept in the track's `speed`: about 0 steps on command, a positive rate
// is the seconds between steps, a negative one the factor by which recorded time is sped up.
// A running replay is a timer of the main window whose id is the track number.
#pragma once

#include "tracks/replay/buttons.h"
#include "tracks/track_messages.h"

// The open replay windows; each sets its handle when it is created and clears it when destroyed.
inline HWND gTrackReplayDialog{};  // TRACKREPLAY
inline HWND gMiniReplayWindow{};   // MINIREPLAY
inline HWND gReplayWindow{};       // PLAYBACK

// Does what a button stands for: kRewindButton, kReverseButton, kStopButton, kPlayButton, kForwardButton or
// kFastForwardButton.
void RunReplayCommand(int track, int button);

// One record on or back, never out of the span.
void ReplayStepForward(int track);
void ReplayStepBack(int track);

// The tick of a running replay: a step forward, and in relative time the wait for the next one.
void ReplayTick(int track);

// Shows the record at the cursor (the span's first when the cursor is not set) without moving on.
void ShowReplayRecord(int track);

// Moves the cursor to the span's record that is nearest to the marked point.
void JumpToNearestHistoryPoint(int track);

// Tells the operator at which times the track was at the marked point.
void FindHistoryPointNear(int track);

// Narrows the span to the first run of records inside the box. With `west` above `east` the box
// lies across the longitude seam.
void FindHistoryInRect(int track, int32_t south, int32_t west, int32_t north, int32_t east);

// Removes the record at the cursor from the history file.
void DeleteHistoryPoint(int track);

// Measures the span and writes its times, size and length into a TRACKREPLAY dialog (may be null).
void ShowHistoryDistance(HWND dialog, int track);

// Prepares a TRACKREPLAY dialog (may be null) for the track.
void SetupTrackPlayback(HWND dialog, int track);

// Writes the track's span and current record into a REPLAYSTATUS panel.
void FillReplayStatus(HWND panel, int track);

// Opens the readout of the replayed record unless it is open.
void OpenReplayWindow(int track);

// Puts the readout, when it is open, along the top or the bottom edge of the map, and below the notice of a lost link.
void DockReplayWindow();

// Closes the replay windows and takes the replayed tracks off line.
void EndReplays();
