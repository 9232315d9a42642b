// Drivers choose routes and kinds of trips at their terminals; much of it only goes into the route log.
#include "base/files.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/exchange/route_messages.h"
#include "routes/route_progress.h"
#include "routes/schedules/run_selection.h"
#include "routes/schedules/schedule_file.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/route_log.h"
#include "unitreports/terminal/handlers.h"

namespace {

// One operator's shuttle between two terminals, which is the first of its bus lines.
constexpr char kRouteFromTerminal3[] = "00103000", kRouteFromTerminal1[] = "00103200";
constexpr double kTerminalRadius = 500;  // metres

constexpr char kEndOfRoute[] = "TriggerEndOfRoute";

uint32_t LocalFixTime(const RelayText& relay) {
    return uint32_t(ToLocalClock(relay.time));
}

std::optional<RouteSelection> ShuttleSelection(const RelayText& relay, const char* route) {
    if (gBusLines.empty() || gBusLines[0].Direction(kForward).stops.empty()) return {};
    const LineStopRecord& stop = gBusLines[0].Direction(kForward).stops[0];
    return RouteSelection{
        .route = route, .time = LocalFixTime(relay), .latitude = stop.latitude, .longitude = stop.longitude};
}

std::string TextWithTime(const RelayText& relay) {
    return relay.text + " ==> " + EventTimeText(relay.time);
}

// Empty when no line has it.
std::string RouteOfNickname(const std::string& nickname) {
    for (const BusLineRecord& line : gBusLines) {
        if (line.Direction(kForward).alias == nickname) return line.name;
        if (line.Direction(kReturn).alias == nickname) return ReturnLineName(line.name);
    }
    return "";
}

}  // namespace

void StartAtTerminal3(const RelayText& relay, std::string_view) {
    const std::optional<RouteSelection> start = ShuttleSelection(relay, kRouteFromTerminal3);
    if (!start || IsOfEarlierRun(relay.track, relay.time) ||
        GeoDistance(relay.latitude, relay.longitude, start->latitude, start->longitude) >= kTerminalRadius)
        return;
    WriteTodaySchedule(relay.track, start->route, start->time);
    TrackActivity& activity = gTrackActivity[relay.track];
    ResetRouteProgress(activity);
    activity.routeName = start->route;
    activity.routeActive = activity.lineAssigned = true;
    activity.routeDirection = kForward;
    activity.routeTravelled[0] = 10;  // it has set out
    activity.routeProgress = 1.0;
    activity.routeStartTime = CurrentUnixTime();
    activity.routeDepartureTime = start->time;
    QueueRouteSelection(relay.track, *start);
}

void StartAtTerminal1(const RelayText& relay, std::string_view) {
    if (gUserLevel != kServerLevel || !gUserIsAdmin || !gScheduleFilesInUse || IsOfEarlierRun(relay.track, relay.time))
        return;
    if (const auto start = ShuttleSelection(relay, kRouteFromTerminal1)) QueueRouteSelection(relay.track, *start);
}

void LogAboutRoute(const RelayText& relay, const std::string& what) {
    if (WatchesBusLines()) LogSelection(relay.track, LogTimeStamp() + " ==> " + what);
}

void LogText(const RelayText& relay, std::string_view) {
    LogAboutRoute(relay, TextWithTime(relay));
}

void LogTextHereOnly(const RelayText& relay, std::string_view) {
    if (WatchesBusLines())
        AppendTextLine(TrackFileName(relay.vehicle, ".sel"), LogTimeStamp() + " ==> " + TextWithTime(relay));
}

void SendEmptyRoute(const RelayText& relay, std::string_view) {
    LogAboutRoute(relay, "AFCT,Dulcamar,1,5, " + EventTimeText(relay.time));
    if (!WatchesBusLines() || IsOfEarlierRun(relay.track, relay.time)) return;
    QueueRouteSelection(relay.track, {.route = "00000000", .time = LocalFixTime(relay)});
}

void EndRouteAtLogOut(const RelayText& relay, std::string_view) {
    LogAboutRoute(relay, "Pollo,LogOut, " + EventTimeText(relay.time));
    if (!IsOfEarlierRun(relay.track, relay.time)) QueuePacketRelayText(relay.track, kEndOfRoute);
}

void AcceptRouteAlert(const RelayText& relay, std::string_view rest) {
    std::string route;
    if (Scan(rest, "%8[^,]", route) != 1) return;
    LogAboutRoute(relay, Format("AFCT,RouteSelectAlertAck %s ==> %s", EventTimeText(relay.time), route));
    if (route == gTrackActivity[relay.track].routeName) gTrackActivity[relay.track].routeSelectAcked = true;
}

// The second field says whether the trip was chosen by hand or automatically; the third is its line.
void TakeTripType(const RelayText& relay, std::string_view rest) {
    constexpr size_t kFields = 12;
    if (!WatchesBusLines()) return;
    TrackActivity& activity = gTrackActivity[relay.track];
    activity.tripTypeSeen = true;
    LogText(relay, rest);
    const std::vector<std::string> fields = SplitFields(rest);
    if (fields.size() != kFields || IsOfEarlierRun(relay.track, relay.time)) return;
    if (fields[1].find('M') != std::string::npos && fields[2] == "0000") QueuePacketRelayText(relay.track, kEndOfRoute);
    if (fields[1].find('A') != std::string::npos) {
        activity.segmentAccepted = false;
        activity.routeSelectAcked = true;
    }
}

void SelectRouteByNickname(const RelayText& relay, std::string_view rest) {
    std::string nickname;
    if (!WatchesBusLines() || Scan(rest, "%s", nickname) != 1) return;
    const std::string route = RouteOfNickname(nickname);
    if (gLogRouteNicknames)
        LogAboutRoute(relay, Format("New Nick Name %s ==> %s, %s", EventTimeText(relay.time), nickname, route));
    if (route.empty() || IsOfEarlierRun(relay.track, relay.time)) return;
    HandleRouteSelection(relay.track, route, -1);
    if (IsTrack(relay.track)) WriteScheduleAfc(relay.track, route, LocalFixTime(relay));
}
