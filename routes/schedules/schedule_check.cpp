// The minutes before a departure.
#include "routes/schedules/schedule_check.h"

#include <algorithm>
#include <map>
#include <optional>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/exchange/route_messages.h"
#include "routes/lines/diagram.h"
#include "routes/local_clock.h"
#include "routes/route_progress.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "unitcomm/messages/packet_relay.h"

namespace {

constexpr int64_t kAssignSeconds = 120, kAnnounceSeconds = 300, kPendingSeconds = 600;
constexpr double kAtFirstStopMetres = 100;

struct ComingDeparture {
    int track = -1;
    std::string route;
    int direction = 0;
    int64_t localTime = 0;
    int64_t secondsLeft = 0;
    GeoPoint firstStop;
};

void AssignScheduledRoute(int track, const std::string& route, int64_t localTime) {
    const std::string& vehicle = gTracks[track].name;
    SendGatewayTextMessage(vehicle, kAssignedRouteKind, Format("%s,%ld", route, localTime));
    const std::optional<ScheduledRun> run = FindRunAt(track, route, localTime);
    SendGatewayTextMessage(vehicle, kPlannedDepartureKind, run ? HourAndMinute(localTime) : "-1:-");
    int32_t first = 0, second = 0;
    if (run) {
        Scan(run->text, "%*[^;];%ld;%ld", first, second);
        gTrackActivity[track].selection.runEnd = run->End();
    }
    QueuePacketRelayMessage(track, kAssignmentText,
                            Format("AFCT,RouteSelectAlert,%s,%s,%ld,%ld", route, MinuteStamp(localTime), first, second),
                            false);
}

// A departure that has passed without the vehicle having taken it is offered to it for ten more minutes.
void ExpirePendingRouteAssignments() {
    const int64_t now = CurrentUnixTime();
    for (int track = 0; track < gTrackCount; ++track) {
        TrackActivity& activity = gTrackActivity[track];
        RouteSelectionState& selection = activity.selection;
        if (selection.pendingDeparture <= 0 || activity.routeActive != 0 || !CanTakeRoutes(track)) continue;
        if (selection.pendingSince <= 0) selection.pendingSince = now;
        const int64_t localTime = ToLocalClock(selection.pendingDeparture);
        if (localTime == activity.routeDepartureTime || now - selection.pendingSince > kPendingSeconds)
            selection.pendingDeparture = selection.pendingSince = 0;
        else
            AssignScheduledRoute(track, selection.pendingLine, localTime);
    }
}

// A bus waits for its departure until that run is over.
void EndMissedWaits() {
    for (int track = 0; track < gTrackCount; ++track) {
        TrackActivity& activity = gTrackActivity[track];
        if (activity.routeActive != 0 || activity.routeDirection != kDepartureAnnounced ||
            activity.runs.announcedEnd > LocalClockNow())
            continue;
        activity.routeDirection = activity.keptDirection = 0;
        activity.lineAssigned = false;
        RedrawDiagramRow(activity.routeName);
    }
}

void PrepareIdleVehicle(const ComingDeparture& departure) {
    TrackActivity& activity = gTrackActivity[departure.track];
    if (gAfcMode && departure.secondsLeft >= gAfcLeadSeconds) return;
    if (gAfcMode || departure.secondsLeft < kAssignSeconds) {
        const bool accepted = activity.routeDepartureTime == departure.localTime;
        if (!accepted) AssignScheduledRoute(departure.track, departure.route, departure.localTime);
        if (!accepted || !gAfcMode) return;
    }
    const bool announced = activity.routeDirection == kDepartureAnnounced && activity.routeName == departure.route &&
                           activity.runs.announced == departure.localTime;
    if (departure.secondsLeft >= kAnnounceSeconds || announced) return;
    ResetRouteProgress(activity);
    activity.routeDirection = kDepartureAnnounced;
    activity.runs.announced = departure.localTime;
    const std::optional<ScheduledRun> run = FindRunAt(departure.track, departure.route, departure.localTime);
    activity.runs.announcedEnd = run ? run->End() : departure.localTime;
    activity.keptDirection = uint8_t(departure.direction);
    activity.routeName = departure.route;
    activity.lineAssigned = true;
}

void ShowVehicleNotAtStartAlert(const ComingDeparture& departure) {
    ShowRouteSchedAlert(departure.track,
                        RouteAlertText(kLateForNextRunAlert,
                                       Format("%s, %s, %s, (%d)", gTracks[departure.track].name, departure.route,
                                              TimeOfDayText(departure.localTime), (departure.secondsLeft + 30) / 60)));
}

void PrepareBusyVehicle(const ComingDeparture& departure) {
    const int track = departure.track;
    TrackActivity& activity = gTrackActivity[track];
    if (departure.secondsLeft >= kAssignSeconds || activity.routeDepartureTime == departure.localTime) return;
    ShowVehicleNotAtStartAlert(departure);

    RouteSelectionState& selection = activity.selection;
    const PositionFix fix = activity.CurrentFix();
    const double metres = GeoDistance(fix.latitude, fix.longitude, departure.firstStop.lat, departure.firstStop.lon);
    const bool far = metres >= kAtFirstStopMetres;
    selection.firstStopMetres = far && activity.HasFix() ? TruncateInt(metres) : 0;
    selection.firstStopRun = {departure.route, departure.localTime};
    if (far && !(gAfcMode && gAssignBusyVehicles && !activity.routeSelectAcked)) return;
    if (!far && selection.requestValue > 0)
        QueueSelectionDelete(track, {.route = departure.route, .time = uint32_t(selection.requestValue)});
    AssignScheduledRoute(track, departure.route, departure.localTime);
}

// The next departure of each vehicle, by its track, as far as it is due soon.
std::map<int, ComingDeparture> NextDepartures() {
    const int64_t now = CurrentUnixTime(), soon = std::max<int64_t>(kAnnounceSeconds, gAfcLeadSeconds);
    std::map<int, ComingDeparture> next;
    for (const BusLineRecord& line : gBusLines) {
        for (const int direction : DirectionsOf(line.name)) {
            const LineDirection& way = line.Direction(direction);
            for (const LineDeparture& departure : way.departures) {
                const int64_t left = departure.time - now;
                if (left > soon || way.stops.empty()) break;
                const int track = left < 0 ? -1 : FindTrackByName(departure.vehicle, kGatewayTrack);
                if (track < 0) continue;
                const auto known = next.find(track);
                if (known == next.end() || left < known->second.secondsLeft)
                    next[track] = {track,     line.NameOf(direction),
                                   direction, ToLocalClock(departure.time),
                                   left,      {way.stops[0].latitude, way.stops[0].longitude}};
            }
        }
    }
    return next;
}

std::optional<ScheduledRun> FindRunOfLine(int track, const std::string& route, int64_t localTime) {
    if (localTime < 1 || !IsTrack(track) || !CanTakeRoutes(track) || FindBusLineByName(route) < 0) return {};
    return FindRunAt(track, route, localTime);
}

void SetTrackStopTimes(int track, LineDirection& way, const std::vector<StopRule>& rules) {
    std::vector<StopTimes>& times = gTrackActivity[track].stopTimes;
    times.clear();
    if (way.stops.size() < 2) return;
    for (size_t i = 0; i < std::min(rules.size(), way.stops.size()); ++i) {
        if (rules[i].stop == int(i) + 1) way.stops[i].times = rules[i].AppliedTo(way.stops[i].times);
        times.push_back(way.stops[i].times);
    }
}

}  // namespace

void CheckRouteSchedules() {
    if (!gRouteChecking) return;
    ExpirePendingRouteAssignments();
    EndMissedWaits();

    for (const auto& [track, departure] : NextDepartures())
        (gTrackActivity[track].routeActive == 0 ? PrepareIdleVehicle : PrepareBusyVehicle)(departure);
}

void CheckTrackRouteSchedule(int track, const std::string& route, int64_t localTime) {
    if (const std::optional<ScheduledRun> run = FindRunOfLine(track, route, localTime)) {
        gTrackActivity[track].plannedEndHour = uint8_t(run->endMinute / 60);
        gTrackActivity[track].plannedEndMinute = uint8_t(run->endMinute % 60);
    }
}

void ReadRouteScheduleLine(int track, const std::string& route, int64_t localTime) {
    if (const std::optional<ScheduledRun> run = FindRunOfLine(track, route, localTime))
        SetTrackStopTimes(track, *FindLineDirection(route), ParseStopRules(run->rest));
}
