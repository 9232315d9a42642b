// The dialog HISTORYCLIENTFOUND (parameter: the track). It ends with 0 for "replay".
#pragma once

#include "platform/types.h"

INT_PTR ReplayDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
