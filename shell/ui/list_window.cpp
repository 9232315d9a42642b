// Rows and layout of dialogs around one list.
#include "shell/ui/list_window.h"

#include <algorithm>

#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/window_helpers.h"

namespace {

constexpr char kLeastSize[] = "LeastSize", kLastSize[] = "LastSize";

void Stretch(HWND dialog, HWND list, int wider, int taller) {
    const RECT frame = PlaceInParent(list);
    for (const HWND control : ChildWindows(dialog)) {
        if (GetParent(control) != dialog) continue;
        RECT rect = PlaceInParent(control);
        // Buttons stand in rows that begin at one of the edges; the template leaves a gap between the two rows.
        if (RectWidth(rect) == RectWidth(frame))
            rect.right += wider;
        else if (rect.left + rect.right > frame.left + frame.right)
            OffsetRect(&rect, wider, 0);
        if (control == list) rect.bottom += taller;
        if (rect.top >= frame.bottom) OffsetRect(&rect, 0, taller);
        MoveWindow(control, rect.left, rect.top, RectWidth(rect), RectHeight(rect));
    }
}

}  // namespace

int AddListRow(HWND list, const std::string& text, LPARAM data) {
    const int index = int(SendMessage(list, LB_ADDSTRING, 0, text));
    SendMessage(list, LB_SETITEMDATA, index, data);
    return index;
}

int AddListRow(HWND dialog, int list, const std::string& text, LPARAM data) {
    return AddListRow(GetDlgItem(dialog, list), text, data);
}

LPARAM SelectedListNumber(HWND list) {
    return SendMessage(list, LB_GETITEMDATA, SendMessage(list, LB_GETCURSEL));
}

int FindRowByData(HWND list, LPARAM data) {
    const auto dataOf = [list](int row) { return SendMessage(list, LB_GETITEMDATA, row); };
    const int count = int(SendMessage(list, LB_GETCOUNT));
    // Most lists are in the order of the tracks, and thousands of units may acknowledge at once.
    int low = 0;
    for (int high = count; low < high;) {
        const int middle = (low + high) / 2;
        dataOf(middle) < data ? low = middle + 1 : high = middle;
    }
    if (low < count && dataOf(low) == data) return low;
    for (int row = 0; row < count; ++row)
        if (dataOf(row) == data) return row;
    return LB_ERR;
}

std::optional<ListRow> SelectedRow(HWND dialog, int list) {
    const int index = int(SendDlgItemMessage(dialog, list, LB_GETCURSEL));
    if (index < 0 || !IsWindow(dialog)) return std::nullopt;
    return ListRow{index, SendDlgItemMessage(dialog, list, LB_GETITEMDATA, index)};
}

std::optional<ListRow> RequiredRow(HWND dialog, int list) {
    const std::optional<ListRow> row = SelectedRow(dialog, list);
    if (!row) ShowListRequiredMessage(dialog);
    return row;
}

std::vector<int> SelectedIndices(HWND list) {
    std::vector<int> indices(size_t(std::max<LRESULT>(SendMessage(list, LB_GETSELCOUNT), 0)));
    SendMessage(list, LB_GETSELITEMS, indices.size(), indices.data());
    return indices;
}

std::vector<std::string> SelectedTexts(HWND list) {
    std::vector<std::string> texts;
    for (const int index : SelectedIndices(list)) texts.push_back(GetItemText(list, index));
    return texts;
}

bool DeleteListRow(HWND dialog, int list, int index) {
    SendDlgItemMessage(dialog, list, LB_DELETESTRING, index);
    const int left = int(SendDlgItemMessage(dialog, list, LB_GETCOUNT));
    SendDlgItemMessage(dialog, list, LB_SETCURSEL, std::min(index, left - 1));
    return left > 0;
}

RECT BeginRow(const DRAWITEMSTRUCT& item) {
    const bool selected = item.itemState & ODS_SELECTED;
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    SetBkMode(item.hDC, TRANSPARENT);
    SetTextColor(item.hDC, GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    RECT room = item.rcItem;
    InflateRect(&room, -4, 0);
    return room;
}

void AlignColumnsToHeads(HWND dialog, int list) {
    constexpr int kInset = 2;  // of a list's texts, in dialog units
    RECT unit{0, 0, 4, 4};
    MapDialogRect(dialog, &unit);
    const RECT frame = PlaceInParent(GetDlgItem(dialog, list));
    const bool fromRight = GetWindowLong(GetDlgItem(dialog, list), GWL_EXSTYLE) & WS_EX_RTLREADING;
    std::vector<int> stops;
    for (const HWND control : ChildWindows(dialog)) {
        const RECT head = PlaceInParent(control);
        const int pixels = fromRight ? frame.right - head.right : head.left - frame.left;
        const int stop = (pixels * 4 + unit.right / 2) / unit.right - kInset;
        if (head.bottom <= frame.top && head.bottom >= frame.top - unit.bottom && stop > kInset) stops.push_back(stop);
    }
    SendDlgItemMessage(dialog, list, LB_SETTABSTOPS, stops.size(), stops.data());
}

void StretchWithList(HWND dialog, int list, UINT message, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        RECT client{};
        GetClientRect(dialog, &client);
        for (const char* name : {kLeastSize, kLastSize}) SetProp(dialog, name, MAKELPARAM(client.right, client.bottom));
    }
    if (message != WM_GETMINMAXINFO && message != WM_SIZE) return;
    const LPARAM least = GetProp(dialog, kLeastSize), last = GetProp(dialog, kLastSize);
    if (least == 0) return;
    if (message == WM_GETMINMAXINFO) {
        reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {LOWORD(least), HIWORD(least)};
    } else if (LOWORD(lParam) >= LOWORD(least) && HIWORD(lParam) >= HIWORD(least)) {
        Stretch(dialog, GetDlgItem(dialog, list), LOWORD(lParam) - LOWORD(last), HIWORD(lParam) - HIWORD(last));
        SetProp(dialog, kLastSize, lParam);
    }
}
