// The windows of the operator, which close when he logs out and when another one logs in.
#pragma once

#include "platform/types.h"

// This one stays: it tells of an alarm that nobody may have read, or belongs to the log-in itself.
void KeepForNextOperator(HWND window);

// All others, with what was being drawn on the map.
void CloseWindowsOfOperator();
