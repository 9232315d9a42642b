// What the windows have in common that show vehicles as a table: one list whose rows are cells parted by tabs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/controls.h"

constexpr int kTableList = 155;
constexpr int kTableRefreshButton = 1595;

// Give it every message of the dialog. It sizes and draws the list, closes the window, asks for new positions, goes to
// the vehicle of a double-clicked row, and keeps the window's place in `place`. True when nothing is left to do.
bool HandleTableMessage(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam, RECT& place, int leastWidth);

// Centres the map on the vehicle, asks it where it is now, and brings the map to the answer.
void LocateVehicle(int track);

// The same for every listed unit that can answer and was not asked in the last half minute.
void RequestListedPositions();
