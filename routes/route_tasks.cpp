// The jobs that end routes, report the lines' state and begin a new day, in their order.
#include "routes/route_tasks.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "base/scan.h"
#include "gateway/files/transfers.h"
#include "gateway/kept_work.h"
#include "gateway/server_files.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "model/zone.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/exchange/route_load.h"
#include "routes/exchange/route_messages.h"
#include "routes/exchange/selections.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/departures.h"
#include "routes/lines/diagram.h"
#include "routes/lines/stop_signs.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "routes/route_progress.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/line_schedule.h"
#include "routes/schedules/schedule_check.h"
#include "routes/schedules/schedule_file.h"
#include "shell/view/main_map.h"
#include "shell/windows/time_picker.h"
#include "tracks/list/list.h"
#include "unitcomm/messages/packet_relay.h"

namespace {

constexpr char kEndOfRouteText[] = "TriggerEndOfRoute";

bool gLinesLookedFor = false;  // in this log-in
int64_t gLinesWatchedUntil = 0;

template <void Job()>
void Every(uint32_t seconds) {
    static Interval interval(seconds);
    if (interval.Elapsed()) Job();
}

// The operators' clocks, and those of clients and plug-ins, follow a night of summer time at once: runs before the
// morning are watched by them.
void RefreshTimeZoneBias() {
    if (!HasComputerZoneChanged()) return;
    ChangeTimeFormat(TakeComputerZone);
    BroadcastRegionSettings();
    TellPluginsZoneOffset();
}

// Who does the day's work late, after a sleep or a lost link, leaves alone what has begun since, or what may have.
bool IsLeftOver(const TrackActivity& bus, int64_t dayEnded) {
    constexpr int64_t kLateSeconds = 600;
    if (bus.routeStartTime != 0 && ToLocalClock(bus.routeStartTime) >= dayEnded) return false;
    const bool isFromBefore = bus.routeActive != 0 && ToLocalClock(gLinesWatchedSince) < dayEnded;
    return isFromBefore || LocalClockNow() - dayEnded < kLateSeconds;
}

// Not before the settings, on which the date of the schedules depends, and the tracks that they name, with their
// places: all of these come ahead of "Trucktyp".
void LoadLinesAfterLogin() {
    if (!gGatewayTracksReady || IsFileAskedFor("Trucktyp")) return;
    if (std::exchange(gLinesLookedFor, true)) return;
    if (gLinesWatchedSince == 0) gLinesWatchedSince = CurrentUnixTime();
    if (FileExists(kAllLinesFile) || FileExists(kShownLinesFile)) OpenBusLines();
}

void ClearAwayYesterday() {
    const int64_t morning = ScheduleDay() + kScheduleDayBegins;
    for (int track = 0; track < gTrackCount; ++track) {
        if (!IsOnLineForRoutes(track) || !IsLeftOver(gTrackActivity[track], morning)) continue;
        ResetTrackRouteState(track);
        QueuePacketRelayText(track, kEndOfRouteText);
    }
    DeleteFile(kBadRulesFile);
    for (const std::string& route : AllRouteNames()) DeleteFile(RouteFileName(route, kTripExtension));
}

// Whoever stays logged in over night needs the new schedules.
void DailyRouteCleanup() {
    static int64_t today = 0;
    const int64_t before = std::exchange(today, ScheduleDay());
    if (before == 0 || today <= before) return;
    if (IsRouteOperator()) ClearAwayYesterday();
    if (!ReopenLineDiagram()) OpenBusLines();
}

void ResetDailyRouteState() {
    constexpr int kDayEnds = 23 * kSecondsPerHour + 30 * 60;
    static int64_t lastEnd = 0;
    const int64_t now = LocalClockNow(), ended = now - SecondOfDay(now - kDayEnds),
                  before = std::exchange(lastEnd, ended);
    if (before == 0 || ended <= before) return;
    for (int track = 0; track < gTrackCount; ++track) {
        if (!IsOnLineForRoutes(track) || !IsLeftOver(gTrackActivity[track], ended)) continue;
        TrackActivity& activity = gTrackActivity[track];
        EndTrip(activity);
        activity.routeDepartureTime = 0;
        activity.selection = {};
    }
    InvalidateTrackList();
    RedrawMap();
}

void EndStaleRoutes() {
    constexpr int64_t kStaleSeconds = 1200;
    for (int track = 0; track < gTrackCount; ++track) {
        const int64_t watched = gTrackActivity[track].routeWatchTime;
        if (watched > 0 && CurrentUnixTime() - watched > kStaleSeconds && IsOnLineForRoutes(track))
            QueuePacketRelayText(track, kEndOfRouteText);
    }
}

void SendTriggerEndOfRoute() {
    for (int track = 0; track < gTrackCount; ++track) {
        TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind == kHistoryTrack || activity.routeActive < 1 || activity.offScheduleFlag != kOffRoute)
            continue;
        if (activity.routeLeaveTime == 0 ||
            (int64_t{CurrentUnixTime()} - activity.routeLeaveTime) / 60 < gEndOfRouteMinutes)
            continue;
        activity.routeLeaveTime = 0;
        QueuePacketRelayText(track, kEndOfRouteText);
    }
}

// One in each pass, and in turns, so that a unit that does not listen holds up no other.
bool EndOneFinishedRoute() {
    static int last = -1;
    for (int step = 1; step <= gTrackCount; ++step) {
        const int track = (last + step) % gTrackCount;
        const TrackActivity& activity = gTrackActivity[track];
        if (activity.routeActive != 1 || activity.routeProgress < 99 || !IsOnLineForRoutes(track)) continue;
        last = track;
        return QueuePacketRelayText(track, kEndOfRouteText);
    }
    return false;
}

void StartDueRuns() {
    const int64_t now = LocalClockNow();
    const auto isStart = [](const UnitMessageNode& node) { return node.message[0] == kSelectRouteType; };
    for (const std::string& route : AllRouteNames()) {
        for (const ScheduledRun& run : RunsOfRoute(route).value_or(std::vector<ScheduledRun>())) {
            if (run.IsTripEntry() || run.Start() > now || run.IsOver()) continue;
            const int track = FindTrackByName(run.vehicle, kGatewayTrack);
            if (track < 0 || !IsOnLineForRoutes(track)) continue;
            const TrackActivity& activity = gTrackActivity[track];
            const bool taken = activity.routeDepartureTime >= run.Start() && activity.routeDepartureTime < run.End();
            if (activity.routeActive == 0 && !taken && std::ranges::none_of(activity.messageQueue, isStart))
                SendFilteredRouteSelection(track, {.route = route, .time = uint32_t(now)}, run.text);
        }
    }
}

// Begins routes too: where none is ended, those whose time has come.
void HandleEndOfRoute() {
    if (!gEndOnProgress || !EndOneFinishedRoute()) StartDueRuns();
}

// Loads them up: sends the schedule files that are here to the server.
void ReloadScheduleFiles() {
    for (const std::string& route : AllRouteNames())
        if (const std::string file = RouteFileName(route, kScheduleExtension); FileExists(file))
            QueueFileUploadAs(file, "");
}

void ExpireUnitScheduleEntries() {
    for (int track = 0; track < gTrackCount; ++track) {
        TrackActivity& activity = gTrackActivity[track];
        const int64_t end = activity.selection.runEnd;
        if (!activity.routeSelectAcked || end <= 0 || end >= LocalClockNow() || !IsOnLineForRoutes(track)) continue;
        activity.routeSelectAcked = false;
        activity.selection.runEnd = 0;
    }
}

void SendRouteStatus() {
    std::unordered_map<std::string, std::vector<int>> buses;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& bus = gTrackActivity[track];
        if (bus.routeActive >= 1 && bus.routeProgress != 0 && bus.routeDirection != kDepartureAnnounced &&
            gTracks[track].kind != kHistoryTrack)
            buses[bus.routeName].push_back(track);
    }
    std::vector<std::string> reports;
    for (const BusLineRecord& line : gBusLines) {
        for (const int direction : {kForward, kReturn}) {
            std::string items;
            int count = 0;
            for (const int track : buses[line.NameOf(direction)]) {
                const TrackActivity& bus = gTrackActivity[track];
                if (bus.routeDirection == (direction == kForward ? kReturn : kForward)) continue;
                const int minutes = bus.minutesOffSchedule;
                items += Format(",%s,%lf,%c,%d", gTracks[track].name, bus.routeProgress,
                                minutes > 0   ? 'L'
                                : minutes < 0 ? 'E'
                                              : 'D',
                                minutes);
                ++count;
            }
            reports.push_back(DbLine("$RouteStatus,0,%s,%c,%d%s", line.NameOf(direction),
                                     direction == kForward ? 'F' : 'B', count, items));
        }
    }
    for (const std::string& report : reports) BroadcastDbMessage(report);
}

void RunOperatorTasks() {
    RetryRouteSelection();
    RetrySendNewRoute();
    if (gWideRouteTolerance)
        Every<ReloadScheduleFiles>(600);
    else if (!gUnitsSelectRoutes && gUseEndOfRouteHandler)
        Every<HandleEndOfRoute>(10);
    else if (!gUnitsSelectRoutes)
        Every<CheckRouteSchedules>(10);
}

}  // namespace

void RunRouteTasks() {
    RefreshTimeZoneBias();
    if (!gGatewayLoggedIn) return;
    LoadLinesAfterLogin();
    if (!gLinesLookedFor) return;
    gLinesWatchedUntil = CurrentUnixTime();
    if (gUserLevel == kServerLevel && gAfcMode) Every<EndStaleRoutes>(60);
    if (gBusLines.empty()) return;

    if (!gLineDiagramOption) DailyRouteCleanup();
    if (IsRouteOperator()) RunOperatorTasks();
    if (gWideRouteTolerance) ResetDailyRouteState();
    if (gUnitScheduleMode) Every<ExpireUnitScheduleEntries>(60);
    Every<SendRouteStatus>(20);
    if (gEndOfRouteMinutes > 0) Every<SendTriggerEndOfRoute>(20);
    if (IsRouteOperator() && gAfcMode) SendBusStopInfo();
    if (IsRouteOperator() && !gAfcMode) SendCurrentTimeStamp();
    if (!IsRouteOperator() || gAfcMode) RefreshSignInfo();
}

bool AreLinesWatched() {
    return gGatewayLoggedIn && gLinesLookedFor;
}

void TakeUpRoutes() {
    constexpr int64_t kSoonSeconds = 900;
    gLinesLookedFor = false;
    if (IsReturnAfterLoss() && std::abs(CurrentUnixTime() - gLinesWatchedUntil) <= kSoonSeconds) return;
    gLinesWatchedSince = 0;
    for (int track = 0; track < gTrackCount; ++track) {
        gTrackActivity[track].runs.begun = 0;  // it may go on, and is not to be taken for over
        ForgetRoute(gTrackActivity[track]);
        RemoveLateLinesRows(track);
    }
}
