// RGPSSETUP, the page of a receiver that is reached by modem. The modem strings are blocks of the file "trkdata".
#pragma once

#include <cstdint>

#include "platform/types.h"

INT_PTR RemoteGpsSetupDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Nothing for offset 0.
void FreeModemString(uint32_t offset);
