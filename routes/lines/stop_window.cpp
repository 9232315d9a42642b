// STOPINFO: a header with the stop's name, then one row for each of its lines.
#include "routes/lines/stop_window.h"

#include <algorithm>
#include <optional>

#include "base/scan.h"
#include "mapobjects/points/stops.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/track_types.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "routes/editor/route_editor.h"
#include "routes/list_rows.h"
#include "routes/route_file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kLineList = 155;
constexpr LPARAM kHeaderRow = 99999;  // as item data; the other rows hold their slot
constexpr int kRowHeight = 25;
constexpr COLORREF kHeaderColor = RGB(170, 170, 170), kArrivingColor = RGB(0, 255, 0);

StopRecord gStop;

// The least estimate among the stop's lines of the same number, direction and kind.
int SoonestLineArrival(const std::string& code) {
    int soonest = kNoFollowingBus;
    if (FindBusLineByName(code) < 0) return soonest;
    for (const std::string& other : gStop.lines) {
        const auto same = [&](size_t place) { return NameCharacter(other, place) == NameCharacter(code, place); };
        const LineDirection* way = FindLineDirection(other);
        if (!way || !std::ranges::all_of(std::initializer_list<size_t>{0, 1, 2, kDirectionPlace, kKindPlace}, same))
            continue;
        const auto stop = std::ranges::find(way->stops, std::to_string(gStop.number), &LineStopRecord::number);
        if (stop != way->stops.end()) soonest = std::min(soonest, stop->nextArrival);
    }
    return soonest;
}

bool HasArrival(const std::string& code) {
    return SoonestLineArrival(code) < kNoBusExpected;
}

std::string LineText(const std::string& code) {
    const std::string name = FormatLineName(code);
    return HasArrival(code) ? Format("%s (%d)", name, SoonestLineArrival(code)) : name;
}

void DrawRow(const DRAWITEMSTRUCT& item) {
    const std::string text = GetItemText(item.hwndItem, item.itemID);
    const bool isHeader = item.itemData == kHeaderRow, isArriving = text.find('(') != text.npos;
    RECT room = BeginRow(item);
    if (!(item.itemState & ODS_SELECTED) && (isHeader || isArriving))
        FillSolidRect(item.hDC, item.rcItem, isHeader ? kHeaderColor : kArrivingColor);
    ScopedObject font(item.hDC, CreateFont(kBoldRowFont, FW_BOLD));
    DrawText(item.hDC, text, -1, &room, RowTextFormat());
}

void ShowSelectedRoute(HWND list) {
    const LPARAM slot = SelectedListNumber(list);
    if (slot >= 0 && slot < std::ssize(gStop.lines)) ShowCurrentRoute(RouteFileName(gStop.lines[slot]));
}

// At the mark, and wide enough for the header.
void PlaceWindow(HWND dialog, const std::string& header) {
    constexpr int kRoomBesideHeader = 35;
    HDC dc = GetDC(nullptr);
    int width = 0;
    {
        ScopedObject font(dc, CreateFont(kBoldRowFont, FW_BOLD));
        width = GetTextExtent(dc, header).cx + kRoomBesideHeader;
    }
    ReleaseDC(nullptr, dc);

    RECT window{}, list{};
    GetWindowRect(dialog, &window);
    GetWindowRect(GetDlgItem(dialog, kLineList), &list);
    const int wider = std::max(width - RectWidth(list), 0);
    POINT mark{gMarkedPointX, gMarkedPointY};
    ClientToScreen(gMainWindow, &mark);
    MoveWindow(dialog, mark.x, mark.y, RectWidth(window) + wider, RectHeight(window));
}

void FillWindow(HWND dialog) {
    const HWND list = GetDlgItem(dialog, kLineList);
    const std::string header = Format("%s - %ld", gStop.name, gStop.number);
    AddListRow(list, header, kHeaderRow);
    for (int slot = 0; slot < std::ssize(gStop.lines); ++slot) {
        const std::string& code = gStop.lines[slot];
        const bool isPublic =
            NameCharacter(code, kVariantPlace) == '0' && !IsOneOf(NameCharacter(code, kKindPlace), "789");
        if (isPublic && (!gHideLinesWithoutEstimate || HasArrival(code))) AddListRow(list, LineText(code), slot);
    }
    PlaceWindow(dialog, header);
}

INT_PTR StopInfoDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithList(dialog, kLineList, message, lParam);
    switch (message) {
        case WM_INITDIALOG: FillWindow(dialog); break;
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kRowHeight; break;
        case WM_DRAWITEM: DrawRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); break;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDCANCEL)
                DestroyWindow(dialog);
            else if (HIWORD(wParam) == LBN_DBLCLK)
                ShowSelectedRoute(GetDlgItem(dialog, kLineList));
            break;
        case WM_DESTROY:
            gStopInfoWindow = nullptr;
            gHideLinesWithoutEstimate = false;
            break;
        default: return FALSE;
    }
    return TRUE;
}

}  // namespace

bool ShowStopInfo() {
    if (!AreStopsShown()) return false;
    const std::optional<StopRecord> stop = FindStopAtScreenPoint(gMarkedPointX, gMarkedPointY);
    if (stop && !gStopInfoWindow) {
        gStop = *stop;
        gStopInfoWindow = CreateDialogParam("STOPINFO", gMainWindow, StopInfoDialogProc);
        ShowWindow(gStopInfoWindow, SW_SHOW);
    }
    return stop.has_value();
}

void RefreshStopInfoLines() {
    const HWND list = GetDlgItem(gStopInfoWindow, kLineList);
    for (int row = 1; row < SendMessage(list, LB_GETCOUNT); ++row)
        ReplaceListItemText(list, row, LineText(gStop.lines[SendMessage(list, LB_GETITEMDATA, row)]));
}
