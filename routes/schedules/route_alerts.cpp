// ROUTESCHEDALERT and DEPARTUREALERT.
#include "routes/schedules/route_alerts.h"

#include <algorithm>
#include <optional>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/options.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"

namespace {

constexpr char kRouteWindow[] = "ROUTESCHEDALERT", kDepartureWindow[] = "DEPARTUREALERT";
constexpr int kRowHeight = 55;
constexpr COLORREF kHandledColour = RGB(0xE5, 0xE7, 0xEB);

struct AlertList {
    int list, finishButton, handleButton;
    COLORREF colour;
};

// By code, from 1. The window of the departures has the first two.
constexpr AlertList kLists[] = {
    {156, 1337, 2368, RGB(254, 215, 170)},  {2345, 2369, 1340, RGB(254, 202, 202)},
    {2360, 1335, 1336, RGB(254, 240, 138)}, {2361, 2372, 2371, RGB(253, 230, 138)},
    {2362, 1341, 1342, RGB(251, 207, 232)}, {2363, 2367, 2366, RGB(191, 219, 254)},
    {2364, 2370, 1332, RGB(221, 214, 254)}, {2365, 1333, 1334, RGB(187, 247, 208)},
};
constexpr int kCodes = std::size(kLists);

struct Alert {
    int code = 0;
    std::string name;
    std::string row;
};

HWND ListOf(const char* window, int code) {
    return code >= 1 && code <= kCodes ? GetDlgItem(FindDialog(window), kLists[code - 1].list) : nullptr;
}

std::optional<Alert> ParseAlert(int track, const std::string& text) {
    constexpr std::string_view kMark = "****";
    Alert alert;
    int start = 0;
    if (!IsTrack(track) || !IsTrackWatched(track) ||
        Scan(text, "RouteSched,%d,%n%[^,]", alert.code, start, alert.name) != 2)
        return {};
    alert.row = text.substr(start);
    // The same mark is put before the rows that are in handling.
    if (const size_t mark = alert.name.find(kMark); mark != alert.name.npos)
        for (std::string* part : {&alert.name, &alert.row}) part->erase(0, mark + kMark.size());
    alert.name = ConvertToDisplayOrder(alert.name);
    return alert;
}

// Some senders name the vehicle first, and the line after it.
int ClusterOf(const Alert& alert, int track) {
    const std::vector<std::string> fields = SplitFields(alert.row);
    return LineNumberOf(fields.size() > 1 && fields[0] == gTracks[track].name ? Trimmed(fields[1]) : alert.name);
}

std::optional<int> BracketedNumber(const std::vector<std::string>& fields) {
    int number = 0;
    const size_t bracket = fields.size() > 3 ? fields[3].find('(') : std::string::npos;
    if (bracket == std::string::npos || Scan(fields[3].substr(bracket), "(%d", number) != 1) return {};
    return number;
}

// An early departure is told in seconds, lateness in minutes.
bool ReachesThreshold(const Alert& alert) {
    const std::optional<int64_t> number = BracketedNumber(SplitFields(alert.row));
    switch (alert.code) {
        case kLateForNextRunAlert: return number && *number * 60 >= gNextTripDelaySeconds;
        case kLateDepartureAlert: return number && *number * 60 >= gLateDepartureAlertSeconds;
        case kEarlyDepartureAlert: return number && *number >= gEarlyAlertSeconds;
        default: return true;
    }
}

void RedrawLists() {
    for (const char* window : {kRouteWindow, kDepartureWindow})
        for (int code = 1; code <= kCodes; ++code)
            if (const HWND list = ListOf(window, code)) InvalidateRect(list, nullptr, false);
}

void DrawRow(const DRAWITEMSTRUCT& item) {
    const int track = int(item.itemData);
    if (item.itemID < 0 || !IsTrack(track)) return;
    const COLORREF colour = std::ranges::find(kLists, item.CtlID, &AlertList::list)->colour;
    RECT room = BeginRow(item);
    if (!(item.itemState & ODS_SELECTED))
        FillSolidRect(item.hDC, item.rcItem, gTrackActivity[track].routeAlertHandled ? kHandledColour : colour);
    FrameRect(item.hDC, &item.rcItem, GetSysColorBrush(COLOR_BTNSHADOW));

    std::vector<std::string> fields = SplitFields(GetItemText(item.hwndItem, item.itemID));
    const std::optional<int> number = BracketedNumber(fields);
    fields.resize(std::max<size_t>(fields.size(), 4));
    const std::string texts[] = {
        Format(gTrackActivity[track].routeAlertHandled ? "****%s %s" : "%s %s", fields[0], fields[1]),
        Trimmed(fields[2]) + (number ? Format("   (%d)", *number) : fields[3])};
    const ScopedObject font(item.hDC, CreateFont(kBoldRowFont, FW_BOLD));
    room.top += kRowHeight / 2 - kBoldRowHeight;
    for (const std::string& text : texts) {
        room.bottom = room.top + kBoldRowHeight;
        DrawText(item.hDC, text, -1, &room, DT_SINGLELINE | DT_VCENTER | DT_CENTER | DT_END_ELLIPSIS);
        room.top = room.bottom;
    }
}

void HandleButton(HWND dialog, int id) {
    for (int code = 1; code <= kCodes; ++code) {
        const AlertList& list = kLists[code - 1];
        if (id != list.finishButton && id != list.handleButton) continue;
        const std::optional<ListRow> row = SelectedRow(dialog, list.list);
        if (!row || !IsTrack(int(row->data))) return;
        const bool finished = id == list.finishButton;
        gTrackActivity[row->data].routeAlertHandled = !finished;
        if (finished) DeleteListRow(dialog, list.list, row->index);
        SendGatewayTextMessage(gTracks[row->data].name, finished ? kAlertFinishedKind : kAlertHandledKind,
                               std::to_string(code));
        RedrawLists();
    }
}

INT_PTR RouteSchedAlertDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kRowHeight; break;
        case WM_DRAWITEM: DrawRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); break;
        case WM_COMMAND:
            LOWORD(wParam) == IDCANCEL ? void(DestroyWindow(dialog)) : HandleButton(dialog, LOWORD(wParam));
            break;
        default: return FALSE;
    }
    return TRUE;
}

// The window opens without taking the keyboard, and only for a row to show.
void PutRow(const char* window, int track, const Alert& alert) {
    const bool listed = ReachesThreshold(alert);
    if (listed && !FindDialog(window))
        ShowWindow(CreateDialogParam(window, gMainWindow, RouteSchedAlertDlgProc), SW_SHOWNA);
    const HWND list = ListOf(window, alert.code);
    if (!list) return;
    const int row = FindRowByData(list, track);
    if (!listed) {
        DeleteRowsByData(list, track);
    } else if (row != LB_ERR) {
        ReplaceListItemText(list, row, alert.row);
    } else {
        gTrackActivity[track].routeAlertHandled = false;
        AddListRow(list, alert.row, track);
        RedrawLists();
    }
}

}  // namespace

void ShowRouteSchedAlert(int track, const std::string& text) {
    const std::optional<Alert> alert = gShowRouteSchedAlerts ? ParseAlert(track, text) : std::nullopt;
    if (!alert || alert->code < 1 || alert->code > kCodes) return;
    if ((gLineClusterFilter < 1 || ClusterOf(*alert, track) == gLineClusterFilter) && !CheckStudentList(alert->name))
        PutRow(kRouteWindow, track, *alert);
}

void ShowDepartureAlert(int track, const std::string& text) {
    const std::optional<Alert> alert = gLateDepartureAlerts ? ParseAlert(track, text) : std::nullopt;
    if (alert && (alert->code == kLateForNextRunAlert || alert->code == kLateDepartureAlert) &&
        FindBusLineByName(alert->name) >= 0)
        PutRow(kDepartureWindow, track, *alert);
}

void RaiseRouteAlert(int track, const std::string& route, const std::string& text) {
    if (CheckStudentList(route)) return;
    SendGatewayTextMessage(gTracks[track].name, kRouteAlertKind, text);
    ShowRouteSchedAlert(track, text);
}

bool HasRouteAlert(int track, int code) {
    return FindRowByData(ListOf(kRouteWindow, code), track) != LB_ERR;
}

void RemoveRouteAlert(int track, int code) {
    for (const char* window : {kRouteWindow, kDepartureWindow}) DeleteRowsByData(ListOf(window, code), track);
}

void RemoveRouteAlerts(int track) {
    if (!FindDialog(kRouteWindow) && !FindDialog(kDepartureWindow)) return;
    for (int code = 1; code <= kCodes; ++code) RemoveRouteAlert(track, code);
}

void MarkRouteAlertHandled(int track) {
    if (!IsTrack(track)) return;
    gTrackActivity[track].routeAlertHandled = true;
    RedrawLists();
}

void RefreshDiagramClocks() {
    static Interval interval(30);
    if (interval.Elapsed()) RedrawLists();
}

bool CheckStudentList(std::string_view text) {
    return std::ranges::count(ReadTextLines("student.txt").value_or(std::vector<std::string>()), text) > 0;
}
