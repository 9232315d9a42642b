// The forms and reports of the companion application.
#pragma once

#include <string>

#include "platform/types.h"

// It has announced itself, or said goodbye.
void CompanionDbConnected();

// Opens the vehicle's form there and ends the dialog, which may be null; or says that the vehicle is unknown.
bool GetVehicleInfo(const std::string& trackName, HWND dialog);

// The last positions of every active vehicle with a data link.
void SendFivePositions();

// A command is grey while the form that it opened is open; the application gives it back by a letter.
void ReturnCompanionCommand(char letter);
void ReturnAllCompanionCommands();
bool IsCompanionCommandGrey(int command);

void RegisterCompanionCommands();
