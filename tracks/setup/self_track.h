// The own vehicle: the one track that the operator makes, fed by a receiver or a unit on a serial port.
#pragma once

#include "platform/types.h"

INT_PTR SelfTrackDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// The port of a receiver or unit, chosen by the operator when there are several; -1 when there is none, or on Cancel.
int ChooseGpsPort(HWND owner, int currentPort);
