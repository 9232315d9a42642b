// Changing and deselecting the rows of list boxes, and keeping the lists of a group in step.
#pragma once

#include <string>

#include "platform/types.h"

// Repaints one line; LB_ERR when there is none.
int InvalidateListItem(HWND list, int index, bool erase);

// Changes the text of a line and keeps its data, the selection and the scroll position.
void ReplaceListItemText(HWND list, int index, const std::string& text);

// For list boxes that stand side by side as the columns of a table and form one dialog group: the others take over
// the selection and top line of `list`, lose their selection, or take over only its top line.
void SyncGroupListSelection(HWND dialog, HWND list);
void ClearGroupListSelection(HWND dialog, HWND list);
void SyncGroupListTop(HWND list);

// Asks the operator to choose a line of the list first.
void ShowListRequiredMessage(HWND owner);

// The list of tracks in the unit pickers.
constexpr int kUnitPickerList = 155;

// Takes the row out of the selection. True when that leaves none selected.
bool DeselectRow(HWND list, int row);
// The same for the unit picker's row with this text.
bool DeselectListItemByText(HWND dialog, const std::string& name);
