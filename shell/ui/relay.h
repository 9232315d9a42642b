// Procedures for SubclassWindow by which a control tells its dialog what the mouse does on it. The control itself goes
// on working as before.
#pragma once

#include "platform/window.h"

// The notification codes of the WM_COMMAND that the dialog gets.
constexpr int kNotifyScroll = 0x7D0;                                                      // lParam: the control
constexpr int kNotifyLeftClick = 0x7D1, kNotifyHover = 0x7D2, kNotifyRightClick = 0x7D3;  // lParam: the point in it

// When a button goes down, after the control has dealt with that: a list has selected the row and holds the mouse.
LRESULT NotifyParentOnClick(HWND control, UINT message, WPARAM wParam, LPARAM lParam);

// When the pointer rests. Moving on or leaving hides the tool tips of the map and the diagram.
LRESULT NotifyParentOnHover(HWND control, UINT message, WPARAM wParam, LPARAM lParam);

// When the operator scrolls up or down; the notification is posted.
LRESULT NotifyParentOnTimer(HWND control, UINT message, WPARAM wParam, LPARAM lParam);

// When a button goes up the dialog gets WM_PARENTNOTIFY, with that message's number in wParam and its lParam.
LRESULT RelayButtonUpToParent(HWND control, UINT message, WPARAM wParam, LPARAM lParam);
