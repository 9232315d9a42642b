// The PIN and the SMS centre of a GSM modem. Its file holds them as commands: "at+cpin=1234; at+csca=+97254120032".
#pragma once

#include <functional>
#include <string>

#include "platform/types.h"

// Sends the commands of the file and chooses how messages are announced; nothing without the file. `hear` gets all that
// the modem says meanwhile.
void InitialiseGsmModem(int port, const std::function<void(const std::string& reply)>& hear);
// Its digits; empty when the file names none in the international form.
std::string SmsCentreNumber(int port);

INT_PTR ModemSettingsDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
