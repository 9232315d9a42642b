// Combo boxes whose items carry a number: a track, a territory, a port.
#pragma once

#include <string>

#include "platform/types.h"

// Puts the item at `index`, or with -1 at the end.
void AddComboItem(HWND combo, const std::string& text, LPARAM number, int index = -1);

// The index of the item that carries the number; -1 when there is none.
int FindComboItem(HWND combo, LPARAM number);

// Selects that item. False, and the selection stays, when there is none.
bool SelectComboItem(HWND combo, LPARAM number);

// The number of the selected item; -1 without a selection.
LPARAM SelectedComboNumber(HWND combo);
