// The log of the database clients' traffic: "DbLog.txt" and the DBLOGINDEBUG window, without passwords or card numbers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/types.h"

// Whether a line that begins so goes on with a password.
bool IsDbLoginRequest(std::string_view line);

void LogDbLineArrived(uint32_t address, std::string_view line);
void LogDbLinesSent(std::string_view lines);

// Adds a line to the window, when that is open, and not to the file.
void ShowInDbLogWindow(const std::string& entry);

INT_PTR DbLogDebugDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
