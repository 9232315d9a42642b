// A factor in an edit field, with two owner-drawn arrow buttons that step it while held.
#pragma once

#include "platform/types.h"

inline constexpr int kFactorField = 102, kFactorUp = 106, kFactorDown = 107;

// From 1.10 to 9.99, by quarters.
double StepByQuarter(double factor, bool up);

// For the procedure of the dialog that holds the three. Returns whether the message was theirs.
bool HandleFactorField(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam,
                       double (*step)(double factor, bool up) = StepByQuarter);
