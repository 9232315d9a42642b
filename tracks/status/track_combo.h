// The combo box of tracks at the head of the status panels and of the replay dialog. Its rows are in table order.
#pragma once

#include <string>

#include "platform/types.h"

// False, and the choice stays, when the track has no row.
bool ChooseComboTrack(HWND dialog, int track);

// Fills it anew with all vehicles of the gateway, by name, and chooses this one.
void FillVehicleCombo(HWND dialog, int track);

// Does nothing for a track that has a row already.
void InsertComboTrack(HWND dialog, int track, const std::string& text);

// Taking the chosen track away disables what showed it. False when the track has no row.
bool RemoveComboTrack(HWND dialog, int track);

// "Car1/Automatic"
std::string NameAndSource(int track);

// "Close" always stays enabled.
void EnableAllControls(HWND dialog, bool enable);
