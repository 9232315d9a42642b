// ROUTESCHEDALERT and DEPARTUREALERT.
#include "routes/schedules/route_alerts.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_filters.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "routes/schedules/late_lines.h"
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

// The alerts that were finished last, by vehicle and code.
struct Finished {
    std::string subject;
    uint32_t time = 0;
};
std::map<std::pair<std::string, int>, Finished> gFinished;

// When a vehicle's own report said last that it is back on its route, in ticks, by its name.
std::map<std::string, uint32_t> gBackOnRoute;

// Each route operator tells the others so, and all of them have heard it themselves.
bool IsKnownToBeBack(int track) {
    constexpr uint32_t kNoticesTake = 60'000;
    const auto back = gBackOnRoute.find(gTracks[track].name);
    return back != gBackOnRoute.end() && GetTickCount() - back->second < kNoticesTake;
}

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
bool HasVehicleFirst(const std::vector<std::string>& fields, int track) {
    return fields.size() > 1 && fields[0] == gTracks[track].name;
}

int ClusterOf(const Alert& alert, int track) {
    const std::vector<std::string> fields = SplitFields(alert.row);
    return LineNumberOf(HasVehicleFirst(fields, track) ? Trimmed(fields[1]) : alert.name);
}

std::optional<int> BracketedNumber(const std::vector<std::string>& fields) {
    int number = 0;
    const size_t bracket = fields.size() > 3 ? fields[3].find('(') : std::string::npos;
    if (bracket == std::string::npos || Scan(fields[3].substr(bracket), "(%d", number) != 1) return {};
    return number;
}

// An early departure is told in seconds, lateness in minutes. With the vehicle first, the number is that of the minutes
// that are left until it should be there.
bool ReachesThreshold(const Alert& alert, int track) {
    const std::vector<std::string> fields = SplitFields(alert.row);
    const std::optional<int64_t> number = BracketedNumber(fields);
    const auto isAsLateAs = [&](int32_t seconds) { return number && *number * 60 >= std::max(seconds, 60); };
    switch (alert.code) {
        case kLateForNextRunAlert: return HasVehicleFirst(fields, track) || isAsLateAs(gNextTripDelaySeconds);
        case kLateDepartureAlert: return isAsLateAs(gLateDepartureAlertSeconds);
        case kEarlyDepartureAlert: return number && *number >= gEarlyAlertSeconds;
        default: return true;
    }
}

// The minute of the day that a row names, "7:00:00 pm"; operators may use different clocks.
int MinuteOfRow(const std::vector<std::string>& fields) {
    int hour = 0, minute = 0;
    if (fields.size() < 3) return 0;
    Scan(fields[2], "%d:%d", hour, minute);
    if (fields[2].find('m') != std::string::npos)
        hour = hour % 12 + (fields[2].find('p') != std::string::npos ? 12 : 0);
    return hour * 60 + minute;
}

// What a row is about, without the minutes that change.
std::string SubjectOf(const std::string& row, int track) {
    const std::vector<std::string> fields = SplitFields(row);
    if (!BracketedNumber(fields)) return row;
    return Format("%s %d", Trimmed(fields[HasVehicleFirst(fields, track)]), MinuteOfRow(fields));
}

void RememberFinished(int track, int code) {
    for (const char* window : {kRouteWindow, kDepartureWindow}) {
        const HWND list = ListOf(window, code);
        if (const int row = FindRowByData(list, track); row != LB_ERR)
            gFinished[{gTracks[track].name, code}] = {SubjectOf(GetItemText(list, row), track), CurrentUnixTime()};
    }
}

// The same departure is another one tomorrow.
bool IsFinished(int track, int code, const std::string& subject) {
    const auto finished = gFinished.find({gTracks[track].name, code});
    return finished != gFinished.end() && finished->second.subject == subject &&
           std::abs(int64_t{CurrentUnixTime()} - finished->second.time) < kSecondsPerDay / 2;
}

void RemoveRouteAlert(int track, int code) {
    for (const char* window : {kRouteWindow, kDepartureWindow}) DeleteRowsByData(ListOf(window, code), track);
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
        if (finished) {
            RememberFinished(int(row->data), code);
            RemoveRouteAlert(int(row->data), code);
        }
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
    const std::string subject = SubjectOf(alert.row, track);
    if (IsFinished(track, alert.code, subject)) return;
    const bool listed = ReachesThreshold(alert, track);
    if (listed && !FindDialog(window))
        ShowWindow(CreateDialogParam(window, gMainWindow, RouteSchedAlertDlgProc), SW_SHOWNA);
    const HWND list = ListOf(window, alert.code);
    if (!list) return;
    const int row = FindRowByData(list, track);
    if (!listed) {
        DeleteRowsByData(list, track);
    } else if (row != LB_ERR) {
        const std::string shown = GetItemText(list, row);
        if (SubjectOf(shown, track) != subject) gTrackActivity[track].routeAlertHandled = false;
        if (shown != alert.row) ReplaceListItemText(list, row, alert.row);
    } else {
        gTrackActivity[track].routeAlertHandled = false;
        AddListRow(list, alert.row, track);
        RedrawLists();
    }
}

}  // namespace

std::string RouteAlertText(RouteAlertCode code, const std::string& details) {
    return Format("RouteSched,%d,%s", code, details);
}

void ShowRouteSchedAlert(int track, const std::string& text) {
    const std::optional<Alert> alert = gShowRouteSchedAlerts ? ParseAlert(track, text) : std::nullopt;
    if (!alert || alert->code < 1 || alert->code > kCodes) return;
    if ((gLineClusterFilter < 1 || ClusterOf(*alert, track) == gLineClusterFilter) && !CheckStudentList(alert->name))
        PutRow(kRouteWindow, track, *alert);
}

void ShowDepartureAlert(int track, const std::string& text) {
    const std::optional<Alert> alert = gLateDepartureAlerts ? ParseAlert(track, text) : std::nullopt;
    if (!alert || (alert->code != kLateForNextRunAlert && alert->code != kLateDepartureAlert) ||
        FindBusLineByName(alert->name) < 0)
        return;
    // It has come from the other line, and stands in the other list.
    DeleteRowsByData(ListOf(kDepartureWindow, kLateForNextRunAlert + kLateDepartureAlert - alert->code), track);
    PutRow(kDepartureWindow, track, *alert);
}

void RaiseRouteAlert(int track, const std::string& route, RouteAlertCode code, const std::string& details) {
    if (CheckStudentList(route)) return;
    const std::string text = RouteAlertText(code, details);
    SendGatewayTextMessage(gTracks[track].name, kRouteAlertKind, text);
    ShowRouteSchedAlert(track, text);
}

void ShowPassedDeparture(int track, const std::string& details, bool elsewhere) {
    ShowRouteSchedAlert(track, RouteAlertText(kLateDepartureAlert, details));
    ShowDepartureAlert(track, RouteAlertText(elsewhere ? kLateForNextRunAlert : kLateDepartureAlert, details));
}

void RaisePassedDeparture(int track, const std::string& details, bool elsewhere) {
    const std::string& vehicle = gTracks[track].name;
    SendGatewayTextMessage(vehicle, kRouteAlertKind, RouteAlertText(kLateDepartureAlert, details));
    SendGatewayTextMessage(vehicle, kDepartureAlertKind,
                           RouteAlertText(elsewhere ? kLateForNextRunAlert : kLateDepartureAlert, details));
    ShowPassedDeparture(track, details, elsewhere);
}

bool HasRouteAlert(int track, int code) {
    return FindRowByData(ListOf(kRouteWindow, code), track) != LB_ERR;
}

// A vehicle that is back on its route has always been told under the code of the first list.
void WithdrawRouteAlert(int track, RouteAlertCode code) {
    SendGatewayTextMessage(gTracks[track].name, kAlertFinishedKind,
                           std::to_string(code == kLeftRouteAlert ? kLateForNextRunAlert : code));
    RemoveRouteAlert(track, code);
}

void NoteBackOnRoute(int track) {
    gBackOnRoute[gTracks[track].name] = GetTickCount();
    IsRouteOperator() ? WithdrawRouteAlert(track, kLeftRouteAlert) : RemoveRouteAlert(track, kLeftRouteAlert);
}

void TakeFinishedAlert(int track, const std::string& text) {
    int code = 0;
    if (Scan(text, "%d", code) != 1 || (code == kLateForNextRunAlert && IsKnownToBeBack(track))) return;
    // Of a vehicle whose leaving was heard here, the return would be too.
    const bool isBack = code == kLateForNextRunAlert && gTrackActivity[track].offScheduleFlag != kOffRoute &&
                        HasRouteAlert(track, kLeftRouteAlert);
    if (isBack)
        RemoveRouteAlert(track, kLeftRouteAlert);
    else
        RememberFinished(track, code);
    RemoveRouteAlert(track, code);
}

void RemoveRouteAlerts(int track) {
    if (!FindDialog(kRouteWindow) && !FindDialog(kDepartureWindow)) return;
    for (int code = 1; code <= kCodes; ++code) RemoveRouteAlert(track, code);
}

void RemoveAlertsOfRun(int track, int64_t departure) {
    RemoveLateLinesRows(track);
    for (const char* window : {kRouteWindow, kDepartureWindow}) {
        for (int code = 1; code <= kCodes; ++code) {
            const HWND list = ListOf(window, code);
            const int row = FindRowByData(list, track);
            if (row == LB_ERR) continue;
            const int64_t told = ScheduledAt(MinuteOfRow(SplitFields(GetItemText(list, row))) * 60);
            if (code != kLateDepartureAlert || departure == 0 || told <= departure) DeleteRowsByData(list, track);
        }
    }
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
