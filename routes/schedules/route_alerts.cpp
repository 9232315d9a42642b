// ROUTESCHEDALERT and DEPARTUREALERT.
#include "routes/schedules/route_alerts.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "alerts/events/alarm_lists.h"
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
constexpr std::string_view kHandledMark = "****";  // before a row that is in handling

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

// A row of the two windows, which lives as long as they do.
struct RouteAlert {
    HWND list = nullptr;
    int track = -1, code = 0;
    std::string words, name, line;  // the first word is the name
    int64_t departure = 0;          // in local clock seconds; 0 when it tells of none
    int late = -1;                  // or early: grows while the alert is the same
    bool handled = false;
};
std::vector<RouteAlert> gAlerts;

// What an alert is about, by the vehicle's name: a log-out does not bring back what an operator has finished.
using Subject = std::tuple<std::string, int, int64_t, std::string>;
std::map<Subject, uint32_t> gFinished;  // and when

Subject SubjectOf(const RouteAlert& alert) {
    return {gTracks[alert.track].name, alert.code, alert.departure, alert.departure != 0 ? alert.line : alert.words};
}

// When a vehicle's own report said last that the cause of an alert is gone, in ticks, by its name and the code that the
// operators tell each other.
std::map<std::pair<std::string, int>, uint32_t> gCausesGone;

// Each route operator tells the others so, and all of them have heard it themselves. The notice may come behind the
// vehicle's next alert, which it must not end.
bool IsKnownToBeGone(int track, int toldCode) {
    constexpr uint32_t kNoticesTake = 60'000;
    const auto gone = gCausesGone.find({gTracks[track].name, toldCode});
    return gone != gCausesGone.end() && GetTickCount() - gone->second < kNoticesTake;
}

// A vehicle that is back on its route has always been told under the code of the first list.
int ToldCode(RouteAlertCode code) {
    return code == kLeftRouteAlert ? kLateForNextRunAlert : code;
}

HWND ListOf(const char* window, int code) {
    return GetDlgItem(FindDialog(window), kLists[code - 1].list);
}

// Some senders name the vehicle first, and the line after it.
bool HasVehicleFirst(const RouteAlert& alert) {
    return alert.words.starts_with(gTracks[alert.track].name + ",");
}

// The next or the last "7:00:00 pm", whichever is nearer; operators may use different clocks.
int64_t ParseDeparture(const std::string& time) {
    int hour = 0, minute = 0;
    Scan(time, "%d:%d", hour, minute);
    if (time.find('m') != time.npos) hour = hour % 12 + (time.find('p') != time.npos ? 12 : 0);
    const int64_t earliest = LocalClockNow() - kSecondsPerDay / 2;
    return earliest + SecondOfDay((int64_t{hour} * 60 + minute) * 60 - earliest);
}

std::optional<RouteAlert> ParseAlert(int track, const std::string& text) {
    RouteAlert alert{.track = track};
    int start = 0;
    if (!IsTrack(track) || !IsTrackChosen(track) ||
        Scan(text, "RouteSched,%d,%n%[^,]", alert.code, start, alert.name) != 2 || alert.code < 1 ||
        alert.code > kCodes)
        return {};
    alert.words = text.substr(start);
    if (const size_t mark = alert.name.find(kHandledMark); mark != alert.name.npos)
        for (std::string* part : {&alert.name, &alert.words}) part->erase(0, mark + kHandledMark.size());
    alert.name = alert.line = ConvertToDisplayOrder(alert.name);
    const std::vector<std::string> fields = SplitFields(alert.words);
    if (HasVehicleFirst(alert)) alert.line = Trimmed(fields[1]);
    if (alert.code == kIdlingAlert) alert.line = gTrackActivity[track].routeName;  // its words name none
    const size_t bracket = fields.size() > 3 ? fields[3].find('(') : std::string::npos;
    if (bracket != std::string::npos && Scan(fields[3].substr(bracket), "(%d", alert.late) == 1)
        alert.departure = ParseDeparture(fields[2]);
    return alert;
}

// An early departure is told in seconds, lateness in minutes. With the vehicle first, the number is that of the minutes
// that are left until it should be there.
bool ReachesThreshold(const RouteAlert& alert) {
    const auto isAsLateAs = [&](int32_t seconds) { return int64_t{alert.late} * 60 >= std::max(seconds, 60); };
    switch (alert.code) {
        case kLateForNextRunAlert:
            return HasVehicleFirst(alert) ||
                   isAsLateAs(gNextTripDelaySeconds > 0 ? gNextTripDelaySeconds : gLateDepartureAlertSeconds);
        case kLateDepartureAlert: return isAsLateAs(gLateDepartureAlertSeconds);
        case kEarlyDepartureAlert: return alert.late >= std::max(gEarlyAlertSeconds, 0);
        default: return true;
    }
}

void RemoveAlerts(int track, const auto& isMeant) {
    std::erase_if(gAlerts, [&](const RouteAlert& alert) {
        const bool goes = alert.track == track && isMeant(alert);
        if (goes) DeleteRowsByData(alert.list, track);
        return goes;
    });
}

void RemoveRouteAlert(int track, int code) {
    RemoveAlerts(track, [=](const RouteAlert& alert) { return alert.code == code; });
}

void RemoveAlertOfList(int track, HWND list) {
    RemoveAlerts(track, [=](const RouteAlert& alert) { return alert.list == list; });
}

// The same words may come again tomorrow.
bool IsFinished(const RouteAlert& alert) {
    std::erase_if(gFinished, [now = int64_t{CurrentUnixTime()}](const auto& finished) {
        return std::abs(now - finished.second) > kSecondsPerDay / 2;
    });
    return gFinished.contains(SubjectOf(alert));
}

void FinishAlert(int track, int code) {
    for (const RouteAlert& alert : gAlerts)
        if (alert.track == track && alert.code == code) gFinished[SubjectOf(alert)] = CurrentUnixTime();
    RemoveRouteAlert(track, code);
}

// A colleague may tell the alert only now.
void EndCause(int track, RouteAlertCode code) {
    gCausesGone[{gTracks[track].name, ToldCode(code)}] = GetTickCount();
    FinishAlert(track, code);
}

void ShowRow(const RouteAlert& alert) {
    const std::string text = (alert.handled ? std::string(kHandledMark) : "") + alert.words;
    const int row = FindRowByData(alert.list, alert.track);
    row == LB_ERR ? void(AddListRow(alert.list, text, alert.track)) : ReplaceListItemText(alert.list, row, text);
}

void DrawRow(const DRAWITEMSTRUCT& item) {
    if (item.itemID < 0) return;
    const std::string text = GetItemText(item.hwndItem, item.itemID);
    const COLORREF colour = std::ranges::find(kLists, item.CtlID, &AlertList::list)->colour;
    RECT room = BeginRow(item);
    if (!(item.itemState & ODS_SELECTED))
        FillSolidRect(item.hDC, item.rcItem, text.starts_with(kHandledMark) ? kHandledColour : colour);
    FrameRect(item.hDC, &item.rcItem, GetSysColorBrush(COLOR_BTNSHADOW));

    std::vector<std::string> fields = SplitFields(text);
    if (fields.size() == 2) fields.insert(fields.begin() + 1, "");  // what it does, and since when
    fields.resize(std::max<size_t>(fields.size(), 4));
    const std::string lines[] = {fields[0] + " " + fields[1], Trimmed(fields[2]) + "   " + Trimmed(fields[3])};
    const ScopedObject font(item.hDC, CreateFont(kBoldRowFont, FW_BOLD));
    room.top += kRowHeight / 2 - kBoldRowHeight;
    for (const std::string& line : lines) {
        room.bottom = room.top + kBoldRowHeight;
        DrawText(item.hDC, line, -1, &room, RowTextFormat() | DT_CENTER);
        room.top = room.bottom;
    }
}

void HandleButton(HWND dialog, int id) {
    for (int code = 1; code <= kCodes; ++code) {
        const AlertList& list = kLists[code - 1];
        if (id != list.finishButton && id != list.handleButton) continue;
        const std::optional<ListRow> row = SelectedRow(dialog, list.list);
        if (!row || !IsTrack(int(row->data))) return;
        const int track = int(row->data);
        const bool finished = id == list.finishButton;
        finished ? FinishAlert(track, code) : MarkRouteAlertHandled(track, std::to_string(code));
        SendGatewayTextMessage(gTracks[track].name, finished ? kAlertFinishedKind : kAlertHandledKind,
                               std::to_string(code));
    }
}

INT_PTR RouteSchedAlertDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kRowHeight; break;
        case WM_DRAWITEM: DrawRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); break;
        case WM_COMMAND:
            LOWORD(wParam) == IDCANCEL ? CloseReadAlarms(dialog) : HandleButton(dialog, LOWORD(wParam));
            break;
        case WM_DESTROY:
            std::erase_if(gAlerts, [=](const RouteAlert& alert) { return GetParent(alert.list) == dialog; });
            break;
        default: return FALSE;
    }
    return TRUE;
}

// The window opens only for a row to show. It comes forward with each new one, but not when an alert is told again.
void PutAlert(const char* window, RouteAlert alert) {
    if (IsFinished(alert)) return;
    const bool reached = ReachesThreshold(alert);
    if (reached && !FindDialog(window))
        PlaceOverMap(CreateDialogParam(window, gMainWindow, RouteSchedAlertDlgProc), MapPlace::TopRight);
    alert.list = ListOf(window, alert.code);
    for (RouteAlert& known : gAlerts) {
        if (!reached || known.list != alert.list || SubjectOf(known) != SubjectOf(alert)) continue;
        alert.handled = known.handled;
        return ShowRow(known = alert);
    }
    RemoveAlertOfList(alert.track, alert.list);  // with the selection, for that was meant for the former one
    if (!reached) return;
    ShowRow(alert);
    SendMessage(alert.list, LB_SETTOPINDEX, FindRowByData(alert.list, alert.track));
    gAlerts.push_back(alert);
    ShowAlarmWindow(FindDialog(window), alert.words);
}

}  // namespace

std::string RouteAlertText(RouteAlertCode code, const std::string& details) {
    return Format("RouteSched,%d,%s", code, details);
}

void ShowRouteSchedAlert(int track, const std::string& text) {
    const std::optional<RouteAlert> alert = gShowRouteSchedAlerts ? ParseAlert(track, text) : std::nullopt;
    if (alert && (gLineClusterFilter < 1 || LineNumberOf(alert->line) == gLineClusterFilter) &&
        !CheckStudentList(alert->name))
        PutAlert(kRouteWindow, *alert);
}

void ShowDepartureAlert(int track, const std::string& text) {
    const std::optional<RouteAlert> alert = gLateDepartureAlerts ? ParseAlert(track, text) : std::nullopt;
    if (!alert || alert->code > kLateDepartureAlert || FindBusLineByName(alert->name) < 0) return;
    // It has come from the other line, and stands in the other list.
    RemoveAlertOfList(track, ListOf(kDepartureWindow, kLateForNextRunAlert + kLateDepartureAlert - alert->code));
    PutAlert(kDepartureWindow, *alert);
}

void RaiseRouteAlert(int track, const std::string& route, RouteAlertCode code, const std::string& details) {
    if (CheckStudentList(route)) return;
    const std::string text = RouteAlertText(code, details);
    SendGatewayTextMessage(gTracks[track].name, kRouteAlertKind, text);
    ShowRouteSchedAlert(track, text);
}

void RaisePassedDeparture(int track, const std::string& details, bool elsewhere) {
    const std::string alert = RouteAlertText(kLateDepartureAlert, details),
                      departure = elsewhere ? RouteAlertText(kLateForNextRunAlert, details) : alert;
    if (IsRouteOperator()) {
        SendGatewayTextMessage(gTracks[track].name, kRouteAlertKind, alert);
        SendGatewayTextMessage(gTracks[track].name, kDepartureAlertKind, departure);
    }
    ShowRouteSchedAlert(track, alert);
    ShowDepartureAlert(track, departure);
}

bool HasRouteAlert(int track, int code) {
    return code <= kCodes && FindRowByData(ListOf(kRouteWindow, code), track) != LB_ERR;
}

void WithdrawRouteAlert(int track, RouteAlertCode code) {
    SendGatewayTextMessage(gTracks[track].name, kAlertFinishedKind, std::to_string(ToldCode(code)));
    EndCause(track, code);
}

void NoteBackOnRoute(int track) {
    (IsRouteOperator() ? WithdrawRouteAlert : EndCause)(track, kLeftRouteAlert);
}

void TakeFinishedAlert(int track, const std::string& text) {
    int code = 0;
    if (Scan(text, "%d", code) != 1 || IsKnownToBeGone(track, code)) return;
    // Of a vehicle whose leaving was heard here, the return would be too.
    const bool isBack = code == kLateForNextRunAlert && gTrackActivity[track].offScheduleFlag != kOffRoute &&
                        HasRouteAlert(track, kLeftRouteAlert);
    if (isBack) RemoveRouteAlert(track, kLeftRouteAlert);
    (isBack ? RemoveRouteAlert : FinishAlert)(track, code);
}

void RenameInRouteAlerts(int track, const std::string& oldName) {
    if (gTracks[track].kind == kHistoryTrack) return;
    const std::string& name = gTracks[track].name;
    const auto rename = [&](std::string& words) {
        const std::string padded = " " + words + " ";  // a comma or the time stands behind the name
        const size_t at = std::min(padded.find(" " + oldName + ","), padded.find(" " + oldName + " "));
        if (at != words.npos) words.replace(at, oldName.size(), name);
    };
    for (RouteAlert& alert : gAlerts) {
        if (alert.track != track) continue;
        rename(alert.words);
        ShowRow(alert);
    }
    for (const auto& [subject, since] : std::exchange(gFinished, {})) {
        auto [vehicle, code, departure, about] = subject;
        if (vehicle == oldName) rename(about);
        gFinished[{vehicle == oldName ? name : vehicle, code, departure, about}] = since;
    }
}

void RemoveRouteAlerts(int track) {
    RemoveAlerts(track, [](const RouteAlert&) { return true; });
}

void RemoveAlertsOfRun(int track, int64_t departure) {
    RemoveLateLinesRows(track);
    RemoveAlerts(track, [=](const RouteAlert& alert) {
        return alert.code != kLateDepartureAlert || departure == 0 || alert.departure <= departure;
    });
}

void MarkRouteAlertHandled(int track, const std::string& code) {
    for (RouteAlert& alert : gAlerts) {
        if (alert.track != track || std::to_string(alert.code) != code) continue;
        alert.handled = true;
        ShowRow(alert);
    }
}

bool CheckStudentList(std::string_view text) {
    return std::ranges::count(LinesOf("student.txt"), text) > 0;
}
