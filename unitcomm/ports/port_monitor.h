// The windows of the links: port set-up, port monitor, satellite station.
#pragma once

#include <string_view>

#include "platform/types.h"

INT_PTR InMarSatDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Opens the monitor of a port, or brings it to the front.
void OpenPortMonitor(int port);
// Shows received bytes in the port's monitor, when it is open, and adds them to its capture file.
void EchoToPortMonitor(int port, std::string_view bytes);
