// Finding and deselecting the rows of list boxes that show tracks.
#pragma once

#include <string>

#include "platform/types.h"

// The same for the unit picker's row with this text.
bool DeselectListItemByText(HWND dialog, const std::string& name);

// The row with this track as item data; LB_ERR when there is none.
int FindUnitRow(HWND list, int track);

// Takes the row out of the selection. True when that leaves none selected.
bool DeselectRow(HWND list, int row);
