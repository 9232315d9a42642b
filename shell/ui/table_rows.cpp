// Draws the cells of a row below the heads of their columns.
#include "shell/ui/table_rows.h"

#include <algorithm>

#include "base/text.h"
#include "model/language.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "shell/ui/window_helpers.h"

namespace {

constexpr int kHeadReach = 10, kCellGap = 6;
constexpr COLORREF kStripe = RGB(0xF5, 0xF7, 0xFA);

// In the coordinates of the list.
std::vector<RECT> ColumnHeads(HWND list) {
    const RECT frame = PlaceInParent(list);
    std::vector<RECT> heads;
    for (const HWND control : ChildWindows(GetParent(list))) {
        RECT head = PlaceInParent(control);
        OffsetRect(&head, -frame.left, -frame.top);
        if (GetClassName(control) == "STATIC" && head.bottom <= 0 && head.bottom > -kHeadReach) heads.push_back(head);
    }
    return heads;
}

}  // namespace

void DrawCellText(HDC dc, RECT cell, const std::string& text, COLORREF colour) {
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, colour);
    const UINT direction = !gHebrew ? +DT_LEFT : HasHebrewLetter(text) ? DT_RIGHT | DT_RTLREADING : +DT_RIGHT;
    DrawText(dc, text, -1, &cell, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | direction);
}

void DrawTableRow(const DRAWITEMSTRUCT& item, const std::vector<TableCell>& cells) {
    const bool selected = item.itemState & ODS_SELECTED;
    const RECT& row = item.rcItem;
    if (selected || item.itemID % 2) FillSolidRect(item.hDC, row, selected ? GetSysColor(COLOR_HIGHLIGHT) : kStripe);
    if (!selected && (item.itemState & ODS_FOCUS)) FrameRect(item.hDC, &row, GetSysColorBrush(COLOR_HIGHLIGHT));

    const std::vector<RECT> heads = ColumnHeads(item.hwndItem);
    RECT frame{};
    GetWindowRect(item.hwndItem, &frame);
    POINT origin{frame.left, frame.top};  // of the frame, which a scroll bar may part from the rows
    ScreenToClient(item.hwndItem, &origin);
    for (size_t column = 0; column < std::min(cells.size(), heads.size()); ++column) {
        RECT cell{heads[column].left + origin.x, row.top, heads[column].right + origin.x, row.bottom};
        if (column + 1 == heads.size()) (gHebrew ? cell.left : cell.right) = gHebrew ? row.left + kCellGap : row.right;
        const COLORREF own = cells[column].colour == CLR_DEFAULT ? GetSysColor(COLOR_WINDOWTEXT) : cells[column].colour;
        DrawCellText(item.hDC, cell, cells[column].text, selected ? GetSysColor(COLOR_HIGHLIGHTTEXT) : own);
    }
}
