// The operator picks a route for a unit, and says when it is to be run.
#include <algorithm>
#include <chrono>
#include <ctime>
#include <memory>
#include <optional>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "routes/editor/route_editor.h"
#include "routes/exchange/route_dialogs.h"
#include "routes/exchange/route_messages.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "routes/route_file.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr int kRouteCombo = 155, kSelectRoute = 1216, kSendRoutes = 3;

constexpr int kRouteName = 150, kLocation = 452, kFromEdge = 215, kFromPlace = 216, kMapMark = 279, kForwardRadio = 510,
              kBackwardRadio = 1215;
constexpr int kDaily = 1228, kOneTime = 1229, kArrival = 1230, kDeparture = 1231;
constexpr int kYear = 1222, kMonth = 1223, kDay = 1224, kHour = 2222, kMinute = 1226, kSecond = 1227;
constexpr int kMarkReach = 10;  // pixels

// Of the open SELECTROUTESELECTION. It keeps its route, whatever the map shows meanwhile.
struct Draft {
    int track = -1;
    std::string name;
    std::shared_ptr<const MeasuredRoute> route;
    std::optional<GeoPoint> location = {};
};
Draft gDraft;

void SetLocation(HWND dialog, GeoPoint place) {
    gDraft.location = place;
    SetDlgItemText(dialog, kLocation, FormatCoordinates(place.lat, place.lon));
}

// Another may be selected in the list by the time he sends.
void NameVehicle(HWND dialog, int track) {
    SetWindowText(dialog, GetWindowText(dialog) + ": " + gTracks[track].name);
}

void FillSelection(HWND dialog, LPARAM) {
    NameVehicle(dialog, gDraft.track);
    SetDlgItemText(dialog, kRouteName, gDraft.name);
    for (const int id : {kForwardRadio, kFromEdge, kOneTime, kDeparture}) CheckDlgButton(dialog, id, true);
    EnableDlgItem(dialog, kMapMark, false);
    if (const std::vector<RouteStopRecord> stops = SoundStops(*gDraft.route); !stops.empty())
        SetLocation(dialog, gDraft.route->points[stops[0].pointIndex]);
    const std::tm now = ClockParts(LocalClockNow());
    for (const auto& [id, number] : {std::pair(kYear, now.tm_year % 100),
                                     {kMonth, now.tm_mon + 1},
                                     {kDay, now.tm_mday},
                                     {kHour, now.tm_hour},
                                     {kMinute, now.tm_min},
                                     {kSecond, now.tm_sec}}) {
        SendDlgItemMessage(dialog, id, EM_LIMITTEXT, 2);
        SetDlgItemText(dialog, id, Format("%02d", number));
    }
}

uint32_t ChosenTime(HWND dialog) {
    const auto field = [&](int id, int most, int least = 0) {
        return std::clamp(GetDlgItemInt(dialog, id), least, most);
    };
    const int second = field(kHour, 23) * kSecondsPerHour + field(kMinute, 59) * 60 + field(kSecond, 59);
    if (IsDlgButtonChecked(dialog, kDaily)) return second;
    std::tm date{};
    date.tm_year = field(kYear, 99) + (field(kYear, 99) < 80 ? 100 : 0);
    date.tm_mon = field(kMonth, 12, 1) - 1;
    const auto month = std::chrono::year(1900 + date.tm_year) / (date.tm_mon + 1);
    date.tm_mday = field(kDay, unsigned((month / std::chrono::last).day()), 1);
    return uint32_t(timegm(&date) + second);
}

void SendSelection(HWND dialog) {
    if (!gDraft.location) return PostIncomingMessage("The route selection is missing a location", kTransientMessage);
    RouteSelection selection{gDraft.name, 0, ChosenTime(dialog), gDraft.location->lat, gDraft.location->lon};
    for (const auto& [id, flag] :
         {std::pair(kArrival, kArrivalSelection), {kDaily, kDailySelection}, {kBackwardRadio, kBackwardSelection}})
        if (IsDlgButtonChecked(dialog, id)) selection.flags |= flag;
    if (SendNow(gDraft.track, RouteSelectionMessage(kSelectRouteType, selection),
                RouteSelectionMessage(kRouteSelectedType, selection)))
        DestroyWindow(dialog);
}

void HandleSelectionCommand(HWND dialog, int id, int) {
    const std::vector<RoutePoint>& points = gDraft.route->points;
    const auto isAtMark = [&](const RouteStopRecord& stop) {
        const RoutePoint place = points[stop.pointIndex];
        return IsDrawnNear(place.lat, place.lon, {gMarkedPointX, gMarkedPointY}, kMarkReach);
    };
    if ((id == kForwardRadio || id == kBackwardRadio || id == kFromEdge) && IsDlgButtonChecked(dialog, kFromEdge) &&
        !points.empty())
        SetLocation(dialog, IsDlgButtonChecked(dialog, kBackwardRadio) ? points.back() : points.front());
    if (id == kFromEdge || id == kFromPlace) EnableDlgItem(dialog, kMapMark, id == kFromPlace);
    if (id == kMapMark && std::ranges::any_of(SoundStops(*gDraft.route), isAtMark))
        SetLocation(dialog, {gMapCentreLat, gMapCentreLon});
    if (id == IDOK) SendSelection(dialog);
    if (id == IDCANCEL) DestroyWindow(dialog);
}

constexpr DLGPROC SelectRouteSelectionDlgProc = RowsDialogProc<FillSelection, HandleSelectionCommand>;

void HandleRouteCommand(HWND dialog, int id, int code) {
    const std::string route =
        GetItemText(GetDlgItem(dialog, kRouteCombo), int(SendDlgItemMessage(dialog, kRouteCombo, CB_GETCURSEL)));
    if (id == kRouteCombo && code == CBN_SELCHANGE) ShowCurrentRoute(RouteFileName(route));
    if (id == kSelectRoute && !route.empty())
        ShowSelectRouteSelection(gMainWindow, int(GetWindowLong(dialog, DWL_USER)), route);
    if (id == kSendRoutes) ShowUnitRouteListDialog(gMainWindow);
    if (id == IDCANCEL) EndDialog(dialog, 0);
}

void FillRoutes(HWND dialog, LPARAM track) {
    NameVehicle(dialog, int(track));
    SetWindowLong(dialog, DWL_USER, track);
    ListRouteFiles(GetDlgItem(dialog, kRouteCombo), CB_ADDSTRING);
    SendDlgItemMessage(dialog, kRouteCombo, CB_SETCURSEL, 0);
}

constexpr DLGPROC SelectRouteDlgProc = RowsDialogProc<FillRoutes, HandleRouteCommand>;

}  // namespace

void ShowSelectRouteDialog(int track) {
    if (IsTrack(track) && !FindDialog("SELECTROUTE")) RegisteredDialogBox("SELECTROUTE", gMainWindow, track);
}

void ShowSelectRouteSelection(HWND owner, int track, const std::string& name) {
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(name);
    if (!route) return PostMainWindowText(Format("Problem in file,%s.rte,", name), MB_ICONWARNING);
    if (!CanUnitsKnow(name)) return;
    DestroyWindow(FindDialog("SELECTROUTESELECTION"));
    gDraft = {track, name, route};
    ShowWindow(CreateDialogParam("SELECTROUTESELECTION", owner, SelectRouteSelectionDlgProc), SW_SHOW);
}

void RegisterRouteChoice() {
    RegisterDialog("SELECTROUTE", SelectRouteDlgProc);
}
