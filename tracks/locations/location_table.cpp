// Sizes and draws the tables of vehicles.
#include "tracks/locations/location_table.h"

#include "base/scan.h"
#include "base/text.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/ui/window_helpers.h"
#include "tracks/list/list.h"
#include "tracks/locations/nearest.h"
#include "unitcomm/messages/queue.h"

namespace {

constexpr uint32_t kSecondsBetweenPolls = 30;

constexpr int kRowHeight = 20, kLeastHeight = 100, kCellGap = 6;
constexpr COLORREF kStripe = RGB(0xF5, 0xF7, 0xFA);

// In the coordinates of the list.
std::vector<RECT> ColumnHeads(HWND list) {
    const RECT frame = PlaceInParent(list);
    std::vector<RECT> heads;
    for (const HWND control : ChildWindows(GetParent(list))) {
        RECT head = PlaceInParent(control);
        OffsetRect(&head, -frame.left, -frame.top);
        if (GetClassName(control) == "STATIC" && head.bottom <= 0 && head.bottom > -kRowHeight / 2)
            heads.push_back(head);
    }
    return heads;
}

// The list takes all the room below the heads. In Hebrew the other controls keep to the right edge.
void FitList(HWND dialog, int width, int height) {
    const HWND list = GetDlgItem(dialog, kTableList);
    const RECT frame = PlaceInParent(list);
    for (const HWND control : ChildWindows(dialog)) {
        if (!gHebrew || control == list || GetParent(control) != dialog) continue;
        const RECT place = PlaceInParent(control);
        SetWindowPos(control, nullptr, place.left + width - frame.right, place.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    }
    MoveWindow(list, frame.left, frame.top, width - frame.left, height - frame.top);
}

void DrawPlainRow(const DRAWITEMSTRUCT& item) {
    std::vector<TableCell> cells;
    for (const std::string& text : SplitFields(GetItemText(item.hwndItem, item.itemID), '\t'))
        cells.push_back({text.substr(std::min(text.find_first_not_of(','), text.size()))});  // a place without an area
    DrawTableRow(item, cells);
}

bool OnCommand(HWND dialog, WPARAM command) {
    if (LOWORD(command) == IDCANCEL)
        DestroyWindow(dialog);
    else if (LOWORD(command) == kTableRefreshButton)
        RequestListedPositions();
    else if (command == MAKEWPARAM(kTableList, LBN_DBLCLK))
        LocateVehicle(int(SelectedListNumber(GetDlgItem(dialog, kTableList))));
    else
        return false;
    return true;
}

}  // namespace

bool HandleTableMessage(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam, RECT& place, int leastWidth) {
    switch (message) {
        case WM_INITDIALOG:
            SendDlgItemMessage(dialog, kTableList, LB_SETITEMHEIGHT, 0, kRowHeight);
            if (RectWidth(place) >= leastWidth && RectHeight(place) >= kLeastHeight && IsRectOnAnyScreen(place))
                MoveWindow(dialog, place.left, place.top, RectWidth(place), RectHeight(place));
            else
                PlaceOverMap(dialog, MapPlace::TopLeft);
            return false;
        case WM_GETMINMAXINFO:
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {leastWidth, kLeastHeight};
            return true;
        case WM_SIZE:
            if (GetDlgItem(dialog, kTableList)) FitList(dialog, LOWORD(lParam), HIWORD(lParam));
            return true;
        case WM_DRAWITEM: DrawPlainRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return true;
        case WM_COMMAND: return OnCommand(dialog, wParam);
        case WM_DESTROY:
            if (!IsIconic(dialog) && !IsZoomed(dialog)) GetWindowRect(dialog, &place);
            return false;
        default: return false;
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

void LocateVehicle(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    gTrackActivity[track].locateOnNextFix = 1;
    ShowAndPollUnit(track);
}

void RequestListedPositions() {
    const uint32_t now = CurrentUnixTime();
    for (const int track : ListedTracks()) {
        TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind == kHistoryTrack || !activity.IsOnLine() || !activity.listed) continue;
        if (activity.linkState < kLinkOnLine || now - activity.lastPollRequest < kSecondsBetweenPolls) continue;
        activity.lastPollRequest = now;
        QueueUnitMessage(BlankUnitMessage(kAskPositionType), AckPattern(kPositionType, 32), track);
    }
}
