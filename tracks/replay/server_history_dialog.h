// The dialog HISTORYCLIENTFOUND.
#pragma once

#include "platform/types.h"

INT_PTR ReplayDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
