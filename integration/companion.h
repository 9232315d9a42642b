// The conversation with the companion database application, which keeps vehicles, drivers, forms and reports.
// Nothing happens here while gCompanionEnabled (server.h) is off.
#pragma once

#include <string>

#include "platform/dde.h"

inline constexpr char kCompanionService[] = "KelvoFoxPro";

inline HWND gCompanionWindow = nullptr;  // once it has announced itself

void LaunchCompanionDb();

// The open conversation, or a new one; null when the application does not answer, which `report` tells the operator.
HCONV ConnectCompanionDb(bool report);

// It has announced itself, or said goodbye.
void CompanionDbConnected();
void DisconnectCompanionDb();

// Asks it to close. 0 when it will not.
int CloseCompanionDb();

// What the first eight inputs are called.
bool SendSwitchText();

// The letter is 'A' for the month first, 'E' for the day first.
bool SendDateFormatToCompanionDb(char dateLetter);

// Opens the vehicle's form there and ends the dialog, which may be null; or says that the vehicle is unknown.
bool GetVehicleInfo(const std::string& trackName, HWND dialog);

// The last positions of every active vehicle with a data link.
void SendFivePositions();

// A command is grey while the form that it opened is open; the application gives it back by a letter.
void ReturnCompanionCommand(char letter);
void ReturnAllCompanionCommands();
bool IsCompanionCommandGrey(int command);

void RegisterCompanionCommands();
void RegisterCompanionLists();
