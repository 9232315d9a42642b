// What the files of the controls panel share among themselves.
#pragma once

INT_PTR TrackControlsDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam);
