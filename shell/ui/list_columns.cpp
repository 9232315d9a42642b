// Keeps the tab stops of a list and its heads together.
#include "shell/ui/list_columns.h"

#include <algorithm>

#include "base/scan.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/ui/list_window.h"
#include "shell/ui/window_helpers.h"

namespace {

constexpr int kInset = 5, kGap = 14;  // pixels: before the first cell, and between two

int TextWidth(const std::string& text) {
    RECT size{};
    const HDC dc = GetDC(nullptr);
    DrawText(dc, text, -1, &size, DT_CALCRECT | DT_SINGLELINE | DT_NOPREFIX);
    ReleaseDC(nullptr, dc);
    return size.right;
}

int AsDialogUnits(HWND dialog, int pixels) {
    RECT unit{0, 0, 4, 8};
    MapDialogRect(dialog, &unit);
    return (pixels * 4 + unit.right / 2) / unit.right;
}

}  // namespace

void FitListColumns(HWND dialog, int list, const std::string& row) {
    if (!GetDlgItem(dialog, kFirstColumnHead)) return;
    const std::vector<std::string> cells = SplitFields(row, '\t');
    const RECT frame = PlaceInParent(GetDlgItem(dialog, list));
    const int room = RectWidth(frame) - kInset;
    std::vector<int> stops;
    int start = 0;
    for (int column = 0; const HWND head = GetDlgItem(dialog, kFirstColumnHead + column); ++column) {
        const RECT old = PlaceInParent(head);
        const int needed = column + 1 < std::ssize(cells) ? std::min(TextWidth(cells[column]) + kGap, room / 2) : 0;
        const bool last = !GetDlgItem(dialog, kFirstColumnHead + column + 1);
        const int width = last ? std::max(room - start, 0) : std::max(RectWidth(old), needed);
        const int left = gHebrew ? frame.right - kInset - start - width : frame.left + kInset + start;
        if (left != old.left || width != RectWidth(old)) MoveWindow(head, left, old.top, width, RectHeight(old));
        start += width;
        if (!last) stops.push_back(AsDialogUnits(dialog, start));
    }
    SendDlgItemMessage(dialog, list, LB_SETTABSTOPS, stops.size(), stops.data());
}

int AddColumnRow(HWND dialog, int list, const std::string& row, LPARAM data) {
    FitListColumns(dialog, list, row);
    return AddListRow(dialog, list, row, data);
}

void FillColumnRows(HWND dialog, int list, const std::vector<std::string>& rows) {
    SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    std::vector<std::string> longest;
    for (const std::string& row : rows) {
        SendDlgItemMessage(dialog, list, LB_ADDSTRING, 0, row);
        const std::vector<std::string> cells = SplitFields(row, '\t');
        longest.resize(std::max(longest.size(), cells.size()));
        for (size_t column = 0; column < cells.size(); ++column)
            if (cells[column].size() > longest[column].size()) longest[column] = cells[column];
    }
    std::string widest;
    for (const std::string& cell : longest) widest += cell + '\t';
    FitListColumns(dialog, list, widest);
}

void StretchWithColumns(HWND dialog, int list, UINT message, LPARAM lParam) {
    StretchWithList(dialog, list, message, lParam);
    if (message == WM_INITDIALOG || message == WM_SIZE) FitListColumns(dialog, list);
}
