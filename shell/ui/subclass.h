// Window procedures in front of a window's own.
#pragma once

#include "platform/window.h"

// Puts the procedure in front of the window's others, once. What it does not consume it hands on with
// CallSavedWindowProc, naming itself. The chain of a destroyed window is forgotten by itself.
void SubclassWindow(HWND window, WNDPROC procedure);
LRESULT CallSavedWindowProc(HWND window, WNDPROC procedure, UINT message, WPARAM wParam, LPARAM lParam);
void RemoveSubclass(HWND window, WNDPROC procedure);
void RemoveAllSubclasses(HWND window);
