// Column heads for a list box with LBS_USETABSTOPS. They are static texts above the list, with the ids from
// kFirstColumnHead on; the width of each in the template is the least of its column. The last has the rest of the list.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

constexpr int kFirstColumnHead = 3100;

// Widens the columns that are too narrow for this row, and puts the heads over them. Call it without a row when the
// dialog opens and when the list has changed its size.
void FitListColumns(HWND dialog, int list, const std::string& row = {});

// Adds a row and makes room for it. Returns its index.
int AddColumnRow(HWND dialog, int list, const std::string& row, LPARAM data = 0);

// Empties the list and adds many rows. The columns get the room of their longest texts, once.
void FillColumnRows(HWND dialog, int list, const std::vector<std::string>& rows);

// StretchWithList for a list with heads; it also sets the columns up.
void StretchWithColumns(HWND dialog, int list, UINT message, LPARAM lParam);
