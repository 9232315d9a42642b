// The two delays that go before every frame on a KTZ Modem.
#pragma once

#include "platform/types.h"

// From the port's modem file into its line record.
void LoadKtzModemDelays(int port);
INT_PTR KtzModemSetupDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
