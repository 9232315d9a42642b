// Owner-drawn lists that are tables. The static texts directly above the list, in the order of the template, are the
// heads of its columns.
#pragma once

#include <string>
#include <vector>

#include "platform/controls.h"

struct TableCell {
    std::string text;
    COLORREF colour = CLR_DEFAULT;
};
void DrawTableRow(const DRAWITEMSTRUCT& item, const std::vector<TableCell>& cells);

// Brings all columns into a list that is a little too narrow for them. The last one gives up its width first.
void NarrowColumns(HWND list);

// One line of text, from the side at which reading begins.
void DrawCellText(HDC dc, RECT cell, const std::string& text, COLORREF colour);
