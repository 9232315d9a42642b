// Windows that cover each other or grow, and moving the mouse pointer by keys.
#pragma once

#include <initializer_list>

#include "platform/window.h"

// Whether no visible window above this one meets the rectangle (in screen coordinates).
bool IsRectUncovered(const RECT& rect, HWND window);

// Hides those of them that the window owns; false when others are in the way too. ShowOwnedWindowsAbove undoes it.
bool HideOwnedWindowsOver(const RECT& rect, HWND window);
void ShowOwnedWindowsAbove(HWND window);

// In the client coordinates of the control's parent.
RECT PlaceInParent(HWND control);

// For a list window that only grows downward: its answers to WM_GETMINMAXINFO and WM_SIZE. The button goes to the
// bottom, and the lists reach down to it.
void KeepWidthAndLeastHeight(HWND dialog, MINMAXINFO& limits);
void StretchListsDownToButton(HWND dialog, std::initializer_list<int> lists, int button);

// Hides every child, or shows again those that were visible.
void HideOrRestoreChildren(HWND parent, bool restore);

// Moves the mouse pointer within the window; a held key goes one pixel further with each repeat, until the reset.
void MoveCursorByArrowKey(HWND window, int virtualKey);
void ResetArrowStep();
