// A factor from 1.10 to 9.99 in an edit field, with two owner-drawn arrow buttons that step it by quarters while held.
#pragma once

#include "platform/types.h"

inline constexpr int kFactorField = 102, kFactorUp = 106, kFactorDown = 107;

// For the procedure of the dialog that holds the three. Returns whether the message was theirs.
bool HandleFactorField(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
