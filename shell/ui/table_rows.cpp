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

std::vector<HWND> ColumnHeads(HWND list) {
    const int top = PlaceInParent(list).top;
    std::vector<HWND> heads;
    for (const HWND control : ChildWindows(GetParent(list))) {
        const int bottom = PlaceInParent(control).bottom;
        if (GetClassName(control) == "STATIC" && bottom <= top && bottom > top - kHeadReach) heads.push_back(control);
    }
    return heads;
}

}  // namespace

void NarrowColumns(HWND list) {
    constexpr int kLeastLastColumn = 130;
    constexpr double kLeastShare = 0.75;
    const std::vector<HWND> heads = ColumnHeads(list);
    const RECT frame = PlaceInParent(list), last = PlaceInParent(heads.back());
    const int start = gHebrew ? frame.right : frame.left;
    const int beforeLast = std::abs((gHebrew ? last.right : last.left) - start);
    const double share = std::min(double(RectWidth(frame) - kLeastLastColumn) / beforeLast, 1.0);
    if (share < kLeastShare) return;
    for (const HWND head : heads) {
        const RECT place = PlaceInParent(head);
        const int left = std::max(start + int((place.left - start) * share), frame.left);
        const int right = std::min(start + int((place.right - start) * share), frame.right);
        MoveWindow(head, left, place.top, right - left, RectHeight(place));
    }
}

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

    const std::vector<HWND> heads = ColumnHeads(item.hwndItem);
    for (size_t column = 0; column < std::min(cells.size(), heads.size()); ++column) {
        RECT head{};
        GetWindowRect(heads[column], &head);
        POINT left{head.left, head.top};
        ScreenToClient(item.hwndItem, &left);
        RECT cell{left.x, row.top, left.x + RectWidth(head), row.bottom};
        if (column + 1 == heads.size()) (gHebrew ? cell.left : cell.right) = gHebrew ? row.left + kCellGap : row.right;
        const COLORREF own = cells[column].colour == CLR_DEFAULT ? GetSysColor(COLOR_WINDOWTEXT) : cells[column].colour;
        DrawCellText(item.hDC, cell, cells[column].text, selected ? GetSysColor(COLOR_HIGHLIGHTTEXT) : own);
    }
}
