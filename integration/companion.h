// The conversation with the companion database application, which keeps vehicles, drivers, forms and reports.
// Nothing happens here while gCompanionEnabled (model/switches.h) is off.
#pragma once

#include "platform/dde.h"

inline constexpr char kCompanionService[] = "KelvoFoxPro";

inline HWND gCompanionWindow = nullptr;  // once it has announced itself

void LaunchCompanionDb();

// The open conversation, or a new one; null when the application does not answer, which `report` tells the operator.
HCONV ConnectCompanionDb(bool report);

void DisconnectCompanionDb();

// Asks it to close. 0 when it will not.
int CloseCompanionDb();

// What the first eight inputs are called.
bool SendSwitchText();

// The letter is 'A' for the month first, 'E' for the day first.
bool SendDateFormatToCompanionDb(char dateLetter);

// Cleared by a partner while it shows a report.
inline bool gCloseAllowed = true;

// True, after the operator was told, when the program must not be left now.
bool ConfirmExitWithPreview();
