// A bus's terminal tells, stop by stop, how it keeps to its schedule, and when its route starts and ends.
#include "routes/route_progress.h"

#include <ctime>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "routes/local_clock.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/route_alerts.h"
#include "tracks/list/list.h"
#include "tracks/position.h"
#include "tracks/status/status.h"
#include "unitcommands/dispatch/notices.h"
#include "unitreports/positions/live.h"
#include "unitreports/terminal/handlers.h"

namespace {

// The second field of a text that is an adherence report, and the code of the event that it counts as.
constexpr std::pair<std::string_view, int16_t> kAdherenceLabels[] = {{"Early Arrival", 7},
                                                                     {"Late Arrival", 10},
                                                                     {"Early Departure", 11},
                                                                     {"Late Departure", 14},
                                                                     {"On Time Arrival", 0},
                                                                     {"Arrival Time", 0},
                                                                     {"On Time Departure", 0},
                                                                     {"Departure Time", 0},
                                                                     {"StAr", 0},
                                                                     {"StDp", 0}};

constexpr uint8_t kOffScheduleStage = 3;
constexpr int kStopsThatNameTrip = 3;

// "MMDDYYhhmmss" in local clock seconds.
std::optional<int64_t> ParseDateTime(const std::string& digits) {
    std::tm time{};
    if (Scan(digits, "%2d%2d%2d%2d%2d%2d", time.tm_mon, time.tm_mday, time.tm_year, time.tm_hour, time.tm_min,
             time.tm_sec) != 6)
        return {};
    --time.tm_mon;
    if (time.tm_year < 80) time.tm_year += 100;
    return timegm(&time);
}

void PutOnRoute(int track, const std::string& line) {
    TrackActivity& activity = gTrackActivity[track];
    activity.routeName = line;
    activity.routeActive = activity.lineAssigned = true;
    if (const int direction = DirectionOfLine(line)) activity.routeDirection = direction;
    NormalizeLineName(line, track);
    InvalidateTrackList();
}

// The line, a letter for the direction, the stop's index, three fields, the minutes late. Returns the index.
std::optional<int> TakeAdherence(const RelayText& relay, std::string_view fields, int16_t eventCode) {
    std::string line;
    int16_t stop = 0;
    int32_t minutes = 0;
    if (Scan(fields, "%8[^,],%*c,%hd,%*[^,],%*[^,],%*d,%d", line, stop, minutes) != 3) return {};
    PutOnRoute(relay.track, line);
    TrackActivity& activity = gTrackActivity[relay.track];
    if (TakeAsLatest(relay.track, ReportTopic::LastEvent, relay.time)) {
        if (eventCode != 0) activity.lastEventCode = eventCode;
        activity.lastEventTime = relay.time;
    }
    TakeAsLatest(relay.track, ReportTopic::OnRoute, relay.time);  // that it has left its route before is no news now
    activity.lateLineText = line;
    activity.stopIndex = stop + 1;
    activity.minutesOffSchedule = std::clamp<int32_t>(minutes, INT16_MIN, INT16_MAX);
    const uint8_t before = std::exchange(activity.offScheduleFlag, ScheduleStateOf(minutes));
    activity.stateSince = activity.offScheduleFlag == kOnTime ? 0 : int32_t(relay.time);
    if (activity.offScheduleFlag != kOnTime) activity.routeStage = kOffScheduleStage;
    RefreshTrackStatusWindow(relay.track);
    UpdateLateLinesRow(relay.track, relay.time, before != activity.offScheduleFlag);
    if (relay.time != 0) CheckTrackOnRoute(relay.track, relay.latitude, relay.longitude, relay.time, line);
    return stop;
}

// A bus that has not been seen on its route yet is put at the stop.
void PlaceAtStop(TrackActivity& activity, int stop) {
    const int direction = activity.routeDirection, line = FindBusLineByName(activity.routeName);
    if ((direction != kForward && direction != kReturn) || activity.routeTravelled[direction - 1] > 0 || line < 0)
        return;
    const std::vector<LineStopRecord>& stops = gBusLines[line].Direction(direction).stops;
    if (stop < 0 || stop >= std::ssize(stops)) return;
    activity.routeProgress = TruncateInt(stops[stop].share);
    activity.routeTravelled[direction - 1] = TruncateInt(stops[stop].distance);
}

// Behind the fields of the adherence: the trip's number, two fields, the date and time.
void RecordTrip(int track, std::string_view fields) {
    std::string line, dateTime;
    int32_t stop = 0;
    uint32_t trip = 0;
    if (Scan(fields, "%8[^,],%*c,%d,%*[^,],%*[^,],%*d,%*d,%ld,%*d,%*[^,],%[^,]", line, stop, trip, dateTime) != 4 ||
        stop >= kStopsThatNameTrip)
        return;
    if (const auto time = ParseDateTime(dateTime)) AppendTripRecord(track, line, trip, uint32_t(FromLocalClock(*time)));
}

void TellOfLateDeparture(const RelayText& relay, const std::string& line, const std::string& planned, int64_t minutes) {
    SendGatewayTextMessage(relay.vehicle, kWaitingKind, "0");
    RaisePassedDeparture(relay.track, Format("%s, %s, %s, (%d)", line, relay.vehicle, planned, minutes), false);
    SendGatewayTextMessage(relay.vehicle, kLateDepartureKind,
                           Format("Late Departure:3,%s,%s,%s,%d", line, relay.vehicle, planned, minutes));
}

}  // namespace

void TakeAdherenceReport(const RelayText& relay, std::string_view text) {
    if (!relay.inOrder) return;
    const std::string_view second = SecondField(text);
    for (const auto& [label, eventCode] : kAdherenceLabels)
        if (second == label)
            TakeAdherence(relay, text.substr(std::min(text.find(',') + label.size() + 2, text.size())), eventCode);
}

void PassStopAtOpenDoors(const RelayText& relay, std::string_view rest) {
    int32_t stop = 0, number = 0;
    const TrackActivity& activity = gTrackActivity[relay.track];
    if (activity.routeActive == 1 && !IsOfEarlierRun(relay.track, relay.time) &&
        Scan(rest, "%*[^,],%*d,%d,%ld", stop, number) == 2)
        MarkRouteStopPassed(relay.track, activity.routeDirection, stop, number);
}

void LogRouteEnded(const RelayText& relay, std::string_view) {
    LogAboutRoute(relay, " " + relay.text);
}

void StartTerminalRoute(const RelayText& relay, std::string_view rest) {
    std::string line, dateTime;
    if (Scan(rest, "%19[^,],%*c,%[^,]", line, dateTime) != 2) return;
    if (!TakeRouteEvent(relay.track, relay.time)) return;
    BeginRun(relay.track, line, ParseDateTime(dateTime).value_or(0));
    PutOnRoute(relay.track, line);
    LogAboutRoute(relay, Format("Start Of Route %s ==> %s", EventTimeText(relay.time), line));
    SendToPlugins(Format("Start Of Route:%s,%s", relay.vehicle, line));
}

void EndTerminalRoute(const RelayText& relay, std::string_view rest) {
    if (!TakeRouteEvent(relay.track, relay.time)) return;
    RemoveAlertsOfRun(relay.track, gTrackActivity[relay.track].runs.begun);
    EndTrip(gTrackActivity[relay.track]);
    InvalidateTrackList();
    if (std::string line, dateTime; Scan(rest, "%[^,],%*c,%*d,%*ld,%*d,%[^,]", line, dateTime) == 2)
        SendToPlugins("End Of Route:" + relay.vehicle);
}

// Behind the fields of the trip: the planned date and time, and the stop's number. Each departure counts once, and only
// that from the first stop can be a late one.
void CheckDeparture(const RelayText& relay, std::string_view rest) {
    std::string line, dateTime;
    char letter = 0;
    int32_t stop = 0, number = 0;
    if (!IsRouteOperator() || IsOfEarlierRun(relay.track, relay.time) ||
        Scan(rest, "%8[^,],%c,%d,%*[^,],%*[^,],%*d,%*d,%*ld,%*d,%*[^,],%[^,],%ld", line, letter, stop, dateTime,
             number) != 5 ||
        !MarkRouteStopPassed(relay.track,
                             letter == 'F'   ? kForward
                             : letter == 'R' ? kReturn
                                             : 0,
                             stop, number))
        return;
    int32_t& departedStop = gTrackActivity[relay.track].departedStop;
    if (stop <= departedStop) return;
    departedStop = stop;
    const std::optional<int64_t> planned = ParseDateTime(dateTime);
    if (!planned || relay.time == 0) return;
    const int64_t secondsLate = relay.time - FromLocalClock(*planned);
    line = ConvertToDisplayOrder(line);
    if (secondsLate >= 0 && stop > 0) return;
    if (secondsLate >= 0) return TellOfLateDeparture(relay, line, TimeOfDayText(*planned), secondsLate / 60);
    RaiseRouteAlert(relay.track, line, kEarlyDepartureAlert,
                    Format("%s, %s, %s, (%d)", line, relay.vehicle, TimeOfDayText(*planned), -secondsLate));
}

// The vehicle arrives at a stop, or leaves it.
void TakeStopProgress(const RelayText& relay, std::string_view fields) {
    const std::optional<int> stop = relay.inOrder ? TakeAdherence(relay, fields, 0) : std::nullopt;
    if (!stop || !IsTrack(relay.track)) return;
    TrackActivity& activity = gTrackActivity[relay.track];
    PlaceAtStop(activity, *stop);
    activity.dwellStop = FindTextNoCase(relay.text, "StAr,") != std::string::npos ? *stop : -1;
    activity.dwellSince = relay.time;
    if (IsRouteOperator()) RecordTrip(relay.track, fields);
}
