// The PIN and the SMS centre of a GSM modem. Its file holds them as commands: "at+cpin=1234; at+csca=+97254120032".
#pragma once

#include <string>

#include "platform/types.h"

// Sends the commands of the file and chooses how messages are announced; nothing without the file. Returns all that
// the modem has said meanwhile.
std::string InitialiseGsmModem(int port);
// Its digits; empty when the file names none in the international form.
std::string SmsCentreNumber(int port);

INT_PTR ModemSettingsDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
