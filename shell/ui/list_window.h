// For dialogs that are a list box, whose rows carry a number, with a few controls above and below it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/controls.h"

// Returns the index of the new row.
int AddListRow(HWND list, const std::string& text, LPARAM data);
int AddListRow(HWND dialog, int list, const std::string& text, LPARAM data);

// The number of the selected row; LB_ERR without a selection.
LPARAM SelectedListNumber(HWND list);

// The first row with this number; LB_ERR when there is none.
int FindRowByData(HWND list, LPARAM data);

struct ListRow {
    int index = 0;
    LPARAM data = 0;
};
std::optional<ListRow> SelectedRow(HWND dialog, int list);

// The same, and without a selection the operator is asked to make one.
std::optional<ListRow> RequiredRow(HWND dialog, int list);

// Of a list with multiple selection, from the top.
std::vector<int> SelectedIndices(HWND list);
std::vector<std::string> SelectedTexts(HWND list);

// The row that takes its place is selected. Returns whether any is left.
bool DeleteListRow(HWND dialog, int list, int index);

// Fills an owner-drawn row and sets the colour of its text, both for a selected row or a plain one. Returns the room
// for the text.
RECT BeginRow(const DRAWITEMSTRUCT& item);

// Sets the list's tab stops to where the texts that stand directly above it begin.
void AlignColumnsToHeads(HWND dialog, int list);

// Give it every message of a dialog with WS_THICKFRAME. The list takes the room that the dialog gains, and the other
// controls keep to their edges. The template's size is the least.
void StretchWithList(HWND dialog, int list, UINT message, LPARAM lParam);
