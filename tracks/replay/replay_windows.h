// What the files of the replay ask of each other.
#pragma once

#include "platform/dialog.h"
#include "shell/view/mouse_tools.h"
#include "tracks/history/search.h"

// A rate nearer to 0 than this steps on command only.
constexpr double kLeastReplayRate = 0.001;

// Whether this is an active history track.
bool IsReplaying(int track);

// For a span that has been resolved: how many records it has; and storing its length and extent.
int ReplaySpanRecords(int track);
void MeasureReplaySpan(int track, const HistoryFile& file);

// Enables the transport buttons of a window by where the cursor stands in the span.
void EnableTransportButtons(HWND window, int track);

// Gives them their tips and their order from left to right, which is that of their arrows in Hebrew too.
void PrepareTransportButtons(HWND window);

// Writes the record into the readout.
void FillReplayWindow(int track, const PositionFix& fix);

// Narrows the span to a rectangle that the operator has drawn and shows its first record.
void LimitReplayToArea(HWND dialog, int track, const ToolCorners& corners);

// Ends a dialog procedure with this as the result of the message.
inline INT_PTR Answer(HWND dialog, bool result) {
    SetWindowLong(dialog, DWL_MSGRESULT, result);
    return TRUE;
}

INT_PTR ReplayWindowDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR MiniReplayDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR TrackReplayDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
INT_PTR ReplayStatusDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// HISTORYCLIENTFOUND (parameter: the track) ends with 0 for "replay".
INT_PTR ReplayDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Ends with kReplayStarted when the chosen method has set the replay running.
constexpr INT_PTR kReplayStarted = 1;
INT_PTR ReplaySpeedDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
