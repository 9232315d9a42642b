// The main window: its creation, and its answers to messages.
#pragma once

#include "platform/types.h"

// Makes the window, hidden, with its maps, panels and timers.
bool CreateMainWindow();
LRESULT MapWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
