// What the files of the controls panel share among themselves.
#pragma once

// A property of each button: its width where there is room enough.
constexpr char kFullButtonWidth[] = "FullWidth";

INT_PTR TrackControlsDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam);
