// Reports the departures that have passed, and walks each line's stops together with its buses.
#include "routes/lines/departures.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <span>
#include <unordered_map>
#include <utility>

#include "base/geo/projection.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/lines/diagram.h"
#include "routes/lines/stop_window.h"
#include "routes/local_clock.h"
#include "routes/route_progress.h"
#include "routes/route_tasks.h"
#include "routes/schedules/line_schedule.h"
#include "routes/schedules/route_alerts.h"

namespace {

// As near to the start of its route a bus has not left.
constexpr int32_t kAtStartMetres = 50;

// What the plug-ins are told about a vehicle whose departure has passed.
enum LateDeparture { kStillAtStart = 1, kOnAnotherLine = 2, kLeftLate = 3 };

Interval gCheckInterval(10);

struct PassedDeparture {
    int track;
    std::string line;
    int64_t time;
    int direction;
    GeoPoint firstStop;
};

// Seconds until a bus reaches the stop in hand; negative when there is no such bus.
constexpr int64_t kNothingScheduled = -1, kNothingExpected = -10;

// From 100 m on, or as soon as its departure no longer stands for it at the stops.
bool IsUnderWay(const TrackActivity& bus) {
    const int32_t travelled = TravelledDistance(bus, bus.routeDirection);
    const bool hasLeft = bus.runs.left != 0 && bus.runs.left == bus.runs.begun;
    return travelled >= kUnderWayMetres || (hasLeft && travelled > kAtStartMetres);
}

// The buses under way, by the name of their route; of each route the one that has come least first.
std::unordered_map<std::string, std::vector<int>> BusesByRoute() {
    std::unordered_map<std::string, std::vector<int>> buses;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& bus = gTrackActivity[track];
        if (bus.routeActive > 0 && gTracks[track].kind == kGatewayTrack && bus.IsInService() &&
            !HasLongLeftRoute(bus) && IsUnderWay(bus))
            buses[bus.routeName].push_back(track);
    }
    for (auto& [route, tracks] : buses)
        std::ranges::stable_sort(tracks, {}, [](int track) {
            return TravelledDistance(gTrackActivity[track], gTrackActivity[track].routeDirection);
        });
    return buses;
}

// From the arrival at one stop to that at the next. A bus has the times of its own trip, and may be at the stop now.
int64_t SecondsToNextStop(const std::vector<LineStopRecord>& stops, size_t stop, int bus) {
    if (stop + 1 >= stops.size()) return 0;
    int64_t dwell = stops[stop].times.dwell, travel = stops[stop + 1].times.travel;
    if (bus < 0) return dwell + travel;
    const TrackActivity& activity = gTrackActivity[bus];
    if (stop + 1 < activity.stopTimes.size()) {
        dwell = activity.stopTimes[stop].dwell;
        travel = activity.stopTimes[stop + 1].travel;
    }
    if (activity.dwellStop == int(stop))
        dwell = std::clamp<int64_t>(dwell - (int64_t{CurrentUnixTime()} - activity.dwellSince), 0, dwell);
    return dwell + travel;
}

// For a bus that is so many metres before the stop.
int64_t SecondsToStop(const std::vector<LineStopRecord>& stops, size_t stop, int bus, double metres) {
    const std::vector<StopTimes>& own = gTrackActivity[bus].stopTimes;
    const int travel = stop < own.size() && own[stop].travel > 0 ? own[stop].travel : stops[stop].times.travel;
    const double stretch = stops[stop].distance - stops[stop - 1].distance;
    return stretch > 0 ? NearestInt(travel * metres / stretch) : 0;
}

int Minutes(int64_t seconds) {
    return int(std::min<int64_t>((seconds + 30) / 60, kNoBusExpected - 1));
}

void EstimateArrivals(LineDirection& way, int direction, std::span<const int> buses) {
    const int64_t now = CurrentUnixTime();
    int64_t next = way.nextDeparture > 0              ? std::max<int64_t>(way.nextDeparture - now, 0)
                   : way.nextDeparture == kNoSchedule ? kNothingScheduled
                                                      : kNothingExpected;
    int64_t following =
        way.nextDeparture > 0 && way.followingDeparture > now ? way.followingDeparture - now : kNothingScheduled;
    int nextBus = -1, followingBus = -1;

    for (size_t k = 0; k < way.stops.size(); ++k) {
        LineStopRecord& stop = way.stops[k];
        for (; k > 0 && !buses.empty(); buses = buses.subspan(1)) {
            const double metres = stop.distance - TravelledDistance(gTrackActivity[buses[0]], direction);
            if (metres < 0) break;
            followingBus = std::exchange(nextBus, buses[0]);
            following = std::exchange(next, SecondsToStop(way.stops, k, nextBus, metres));
        }
        stop.nextArrival = next >= 0                   ? Minutes(next)
                           : next == kNothingScheduled ? kNoDepartureScheduled
                                                       : kNoBusExpected;
        stop.followingArrival = following >= 0 ? Minutes(following) : kNoFollowingBus;
        stop.nextBus = stop.number.empty() ? -1 : nextBus;
        stop.followingBus = stop.number.empty() ? -1 : followingBus;
        if (next >= 0) next += SecondsToNextStop(way.stops, k, nextBus);
        if (following >= 0) following += SecondsToNextStop(way.stops, k, -1);
    }
}

// Also brings the departures up to date whose time is over or whose schedule has changed.
std::vector<PassedDeparture> FindPassedDepartures() {
    const int64_t now = CurrentUnixTime();
    std::vector<PassedDeparture> passed;
    for (BusLineRecord& line : gBusLines) {
        for (const int direction : DirectionsOf(line.name)) {
            const LineDirection& way = line.Direction(direction);
            const bool over = (way.nextDeparture > 0 && now - way.nextDeparture > kBoardSeconds) ||
                              (!way.departures.empty() && now - way.departures[0].time > AwaitedSeconds());
            if (over || HasScheduleChanged(line, direction)) ReadLineNextDepartures(line, direction);
            if (way.stops.empty()) continue;
            for (const LineDeparture& departure : way.departures) {
                if (departure.time >= now) break;
                if (const int track = FindTrackByName(departure.vehicle, kGatewayTrack); track >= 0)
                    passed.push_back({track,
                                      line.NameOf(direction),
                                      departure.time,
                                      direction,
                                      {way.stops[0].latitude, way.stops[0].longitude}});
            }
        }
    }
    // A vehicle has one row in the list of alerts: that of its latest departure.
    std::ranges::stable_sort(passed, std::greater(), &PassedDeparture::time);
    std::set<int> vehicles;
    std::erase_if(passed, [&](const PassedDeparture& departure) { return !vehicles.insert(departure.track).second; });
    return passed;
}

bool IsAtFirstStop(const PassedDeparture& departure) {
    const TrackActivity& bus = gTrackActivity[departure.track];
    const PositionFix fix = bus.CurrentFix();
    return bus.HasFix() &&
           GeoDistance(fix.latitude, fix.longitude, departure.firstStop.lat, departure.firstStop.lon) < kUnderWayMetres;
}

// Whether the bus has set out on a later run, or had a chance to leave before anybody here could see it.
bool IsWaitedForNoMore(const PassedDeparture& departure) {
    const TrackActivity& bus = gTrackActivity[departure.track];
    return bus.runs.begun > ToLocalClock(departure.time) ||
           (departure.time < gLinesWatchedSince && bus.routeActive == 0 && !IsAtFirstStop(departure));
}

// A bus that runs nothing is still at its start, whatever it ran before. Nothing for one that is on the round before of
// a line that runs one way.
std::optional<LateDeparture> StateOf(const PassedDeparture& departure, bool accepted) {
    const TrackActivity& bus = gTrackActivity[departure.track];
    if (bus.routeActive != 1) return kStillAtStart;
    if (!HasReturnDirection(departure.line)) {
        if (!accepted && bus.runs.begun != ToLocalClock(departure.time)) return {};
    } else if (bus.routeName != departure.line) {
        return kOnAnotherLine;
    }
    return TravelledDistance(bus, departure.direction) <= kAtStartMetres ? kStillAtStart : kLeftLate;
}

void TellOperators(const PassedDeparture& departure, LateDeparture kind, const std::string& details) {
    const std::string vehicle = gTracks[departure.track].name;
    SendGatewayTextMessage(vehicle, kind == kOnAnotherLine ? kElsewhereKind : kWaitingKind,
                           std::to_string(kind == kLeftLate ? 0 : departure.time));
    RaisePassedDeparture(departure.track, details, kind == kOnAnotherLine);
}

void ReportLineDeparture(const PassedDeparture& departure) {
    if (!IsTrack(departure.track)) return;
    TrackActivity& bus = gTrackActivity[departure.track];
    const std::string vehicle = gTracks[departure.track].name;
    const bool accepted = bus.routeDepartureTime == ToLocalClock(departure.time);
    const std::optional<LateDeparture> kind = StateOf(departure, accepted);
    const bool over = IsWaitedForNoMore(departure);
    if (over || kind == kLeftLate) {
        bus.runs.left = ToLocalClock(departure.time);
        ReadLineNextDepartures(departure.line);
    }
    if (over) return;

    if (!accepted && bus.selection.pendingDeparture <= 0) {
        bus.selection.pendingDeparture = departure.time;
        bus.selection.pendingLine = departure.line;
        SendGatewayTextMessage(vehicle, kAnnouncedKind, departure.line);
    }
    if (!kind) return;

    const std::string line = ConvertToDisplayOrder(departure.line), time = TimeOfDayText(ToLocalClock(departure.time));
    const int64_t seconds = CurrentUnixTime() - departure.time;
    const std::string details = Format("%s, %s, %s, (%d)", line, vehicle, time, seconds / 60);
    if (IsRouteOperator())
        TellOperators(departure, *kind, details);
    else if (seconds > kBoardSeconds)  // the route operators may have given the bus up, but he wants to be told later
        RaisePassedDeparture(departure.track, details, kind == kOnAnotherLine);
    SendToPlugins(Format("Late Departure:%d,%s,%s,%s,%d", *kind, line, vehicle, time, seconds / 60));
}

}  // namespace

void CheckLineDepartures() {
    if (gBusLines.empty() || !gCheckInterval.Elapsed()) return;
    for (const PassedDeparture& departure : FindPassedDepartures())
        if (AreLinesWatched()) ReportLineDeparture(departure);

    auto buses = BusesByRoute();
    for (BusLineRecord& line : gBusLines)
        for (const int direction : DirectionsOf(line.name))
            EstimateArrivals(line.Direction(direction), direction, buses[line.NameOf(direction)]);
    RefreshStopInfoLines();
    RedrawDiagram();
}

void CheckLineDeparturesNow() {
    gCheckInterval.Expire();
    CheckLineDepartures();
}

SoonestLine FindSoonestLineAtStop(const std::string& lineName, const std::string& stopNumber) {
    SoonestLine best;
    const auto announces = [&](const LineStopRecord& stop) {
        return (stop.flags & kAnnouncedStop) && stop.number == stopNumber;
    };
    for (int index = 0; index < std::ssize(gBusLines); ++index) {
        const BusLineRecord& line = gBusLines[index];
        if (line.name.compare(0, kDirectionPlace, lineName, 0, kDirectionPlace) != 0) continue;
        for (const int direction : DirectionsOf(line.name)) {
            const std::vector<LineStopRecord>& stops = line.Direction(direction).stops;
            if (std::ranges::none_of(stops, announces)) continue;
            const int minutes = std::ranges::find(stops, stopNumber, &LineStopRecord::number)->nextArrival;
            if (minutes < best.minutes) best = {minutes, index, direction};
            break;
        }
    }
    return best;
}
