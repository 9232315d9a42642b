// Finds the segment on which a vehicle is, and keeps the best it has reached.
#include "routes/route_progress.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>

#include "base/geo/projection.h"
#include "mapengine/streets/geometry.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "routes/exchange/route_messages.h"
#include "routes/lines/diagram.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/route_alerts.h"
#include "routes/schedules/schedule_file.h"
#include "shell/view/main_map.h"
#include "tracks/list/list.h"
#include "tracks/position.h"

namespace {

constexpr double kNearMetres = 500, kAfcNearMetres = 100;
constexpr double kOnRouteMetres = 100, kWideOnRouteMetres = 5000;
constexpr double kAtEndPercent = 99, kAtEndMetres = 20, kLongestAfcJumpPercent = 50;
constexpr uint32_t kLeftRouteCountsSeconds = 600;
constexpr int64_t kEarliestStartSeconds = 1800;

// Spares the search the distances of the segments that lie wholly to one side of a square around the place.
class Surroundings {
public:
    Surroundings(GeoPoint place, double metres)
        : place_(place),
          north_(metres * kUnitsPerMetre + 2),
          east_(north_ / std::max(std::abs(std::cos(place.lat * kRadiansPerUnit)), 1e-6)) {}

    // A bit for each side beyond which the point lies.
    int Beyond(RoutePoint point) const {
        const double north = double(point.lat) - place_.lat, east = double(point.lon) - place_.lon;
        const int sides = (north > north_) | (north < -north_) << 1;
        return std::abs(east) > kHalfTurn ? sides : sides | (east > east_) << 2 | (east < -east_) << 3;
    }

private:
    GeoPoint place_;
    double north_, east_;
};

// The first segment from `first` on that is nearer to the place than so many metres.
std::optional<size_t> FirstSegmentWithin(const std::vector<RoutePoint>& points, size_t first, GeoPoint place,
                                         double metres) {
    const Surroundings near(place, metres);
    int sides = first < points.size() ? near.Beyond(points[first]) : 0;
    for (size_t i = first; i + 1 < points.size(); ++i) {
        const int before = std::exchange(sides, near.Beyond(points[i + 1]));
        if (!(before & sides) && DistanceToSegment(place, points[i], points[i + 1]).metres < metres) return i;
    }
    return {};
}

// Goes on along the route while that leads no further from the place; returns the metres to the place's foot.
double FollowRoute(const MeasuredRoute& route, size_t& segment, GeoPoint place) {
    const std::vector<RoutePoint>& points = route.points;
    SegmentDistance reached = DistanceToSegment(place, points[segment], points[segment + 1]);
    for (; segment + 2 < points.size(); ++segment) {
        const SegmentDistance next = DistanceToSegment(place, points[segment + 1], points[segment + 2]);
        if (next.metres > reached.metres) break;
        reached = next;
    }
    return std::lerp(route.distances[segment], route.distances[segment + 1], reached.fraction);
}

void NoteProgress(TrackActivity& activity, size_t segment, double travelled, double length) {
    const int side = activity.routeDirection - 1;
    const double gain = travelled - activity.routeTravelled[side];
    activity.routeEndReached =
        activity.routeProgress > kAtEndPercent && (gain < 0 || (segment > 0 && gain < kAtEndMetres));
    if (activity.routeEndReached) return;

    activity.routeSegment[side] = int32_t(segment);
    const double percent = length > 0 ? travelled / length * 100 : 0;
    if (gAfcMode && side == 0 && percent - activity.routeProgress > kLongestAfcJumpPercent) return;
    activity.routeProgress = std::max(activity.routeProgress, percent);
    if (gain > 0) activity.routeTravelled[side] = TruncateInt(travelled);
}

bool HasLeftFirstStop(int track) {
    const TrackActivity& bus = gTrackActivity[track];
    const LineDirection* way = FindLineDirection(bus.routeName);
    if (!way || way->stops.empty() || !bus.HasFix()) return false;
    const PositionFix fix = bus.CurrentFix();
    const LineStopRecord& first = way->stops[0];
    return GeoDistance(fix.latitude, fix.longitude, first.latitude, first.longitude) >= kUnderWayMetres;
}

// That which its driver has confirmed, else the nearest in the schedule, unless that is still far off.
void NoteRunBegun(int track) {
    const TrackActivity& bus = gTrackActivity[track];
    RunTimes& runs = gTrackActivity[track].runs;
    std::vector<ScheduledRun> planned;
    if (FindBusLineByName(bus.routeName) >= 0) planned = RunsOfVehicle(track, bus.routeName);
    const int64_t now = LocalClockNow();
    std::erase_if(planned, [&](const ScheduledRun& run) {
        const bool isFarOff = run.Start() - now > kEarliestStartSeconds && run.Start() != bus.routeDepartureTime;
        return isFarOff || run.Start() == runs.ended;
    });
    // A station that has just logged in hears of the start during the run.
    const auto rank = [&, onItsWay = HasLeftFirstStop(track)](const ScheduledRun& run) {
        const bool isNow = onItsWay && run.Start() <= now && !run.IsOver();
        return std::pair(run.Start() != bus.routeDepartureTime, isNow ? 0 : std::abs(run.Start() - now));
    };
    runs.begun = planned.empty() ? 0 : std::ranges::min_element(planned, {}, rank)->Start();
    RouteSelectionState& selection = gTrackActivity[track].selection;
    if (runs.begun >= ToLocalClock(selection.pendingDeparture)) selection.pendingDeparture = selection.pendingSince = 0;
}

}  // namespace

void CheckTrackOnRoute(int track, int32_t latitude, int32_t longitude, uint32_t time, const std::string& routeName) {
    if (!IsTrack(track)) return;
    TrackActivity& activity = gTrackActivity[track];
    if (activity.routeActive < 1 || activity.offScheduleFlag == kOffRoute) return;
    if (activity.routeDirection == 0) activity.routeDirection = uint8_t(DirectionOfLine(routeName));
    if (activity.routeDirection != kForward && activity.routeDirection != kReturn) return;
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(routeName);
    if (!route) return;

    const GeoPoint place{latitude, longitude};
    const size_t first = std::max(activity.routeSegment[activity.routeDirection - 1], 0);
    std::optional<size_t> segment =
        FirstSegmentWithin(route->points, first, place, gWideRouteTolerance ? kWideOnRouteMetres : kOnRouteMetres);
    if (!segment && !gWideRouteTolerance &&
        !FirstSegmentWithin(route->points, first, place, gAfcMode ? kAfcNearMetres : kNearMetres)) {
        activity.routeSegment = {};
        return;
    }
    activity.routeNear = true;
    if (!segment) return;

    activity.routeLastLat = latitude;
    activity.routeLastLon = longitude;
    activity.routeLastTime = time;
    const double travelled = FollowRoute(*route, *segment, place);
    NoteProgress(activity, *segment, travelled, route->Length());
    if (activity.routeProgress > kAtEndPercent && activity.routeWatchTime == 0)
        activity.routeWatchTime = CurrentUnixTime();
}

double ProjectRouteDistance(RoutePoint point, RoutePoint first, RoutePoint second) {
    const double fraction = DistanceToSegment(point, first, second).fraction;
    const int32_t lat = NearestInt(std::lerp(first.lat, second.lat, fraction));
    const int32_t lon =
        WrapLongitude(int64_t{first.lon} + NearestInt(LongitudeDifference(first.lon, second.lon) * fraction));
    return GeoDistance(point.lat, point.lon, lat, lon);
}

int32_t TravelledDistance(const TrackActivity& activity, int direction) {
    return direction == kForward || direction == kReturn ? activity.routeTravelled[direction - 1] : 0;
}

bool HasLongLeftRoute(const TrackActivity& activity) {
    return activity.offScheduleFlag == kOffRoute &&
           CurrentUnixTime() - activity.routeLeaveTime > kLeftRouteCountsSeconds;
}

bool TakeRouteEvent(int track, uint32_t time) {
    uint32_t& latest = gTrackActivity[track].routeEventTime;
    if (time == 0) return true;
    if (time <= latest && !IsFixInOrder(track, time)) return false;
    latest = time;
    return true;
}

bool IsOfEarlierRun(int track, uint32_t time) {
    return time != 0 && time < gTrackActivity[track].routeEventTime && !IsFixInOrder(track, time);
}

// A bus that has not left may be started again, for the same run. One that is over before its time counts for nothing.
void ResetRouteProgress(TrackActivity& activity) {
    RunTimes& runs = activity.runs;
    const bool isDue = runs.begun != 0 && runs.begun <= LocalClockNow();
    if (isDue && std::ranges::max(activity.routeTravelled) >= kUnderWayMetres)
        runs.ended = std::exchange(runs.begun, 0);
    activity.routeDirection = activity.keptDirection = activity.routeStage = 0;
    activity.routeSegment = activity.routeTravelled = {};
    activity.routeProgress = 0;
    activity.routeEndReached = false;
    activity.routeWatchTime = 0;
    activity.offScheduleFlag = kOnTime;
    activity.minutesOffSchedule = 0;
    activity.routeLeaveTime = 0;
    activity.stopIndex = activity.dwellStop = activity.departedStop = -1;
    activity.plannedEndHour = activity.plannedEndMinute = 0;
}

bool IsNewRun(int track, const std::string& route, int64_t departure) {
    const TrackActivity& bus = gTrackActivity[track];
    const bool isToldAgain = bus.routeActive == 1 && bus.routeName == route && bus.runs.begun != 0 &&
                             HasLeftFirstStop(track) && std::ranges::max(bus.routeTravelled) >= kUnderWayMetres &&
                             std::ranges::count(RunsOfVehicle(track, route), bus.runs.begun, &ScheduledRun::Start) > 0;
    if (!isToldAgain) return true;
    // When the end of the run before was not heard, only the departure tells the two apart.
    const std::optional<ScheduledRun> run = departure != 0 ? FindRunAt(track, route, departure) : std::nullopt;
    return run && run->Start() > bus.runs.begun;
}

bool BeginRun(int track, const std::string& route, int64_t departure) {
    TrackActivity& activity = gTrackActivity[track];
    if (!IsNewRun(track, route, departure)) {
        // The first to tell the start may not have known the departure.
        if (departure >= activity.runs.begun) activity.routeDepartureTime = uint32_t(departure);
        return false;
    }
    ResetRouteProgress(activity);
    activity.routeActive = activity.lineAssigned = true;
    activity.routeName = route;
    activity.routeStartTime = CurrentUnixTime();
    if (departure != 0) activity.routeDepartureTime = uint32_t(departure);
    NoteRunBegun(track);
    return true;
}

void EndTrip(TrackActivity& activity) {
    ResetRouteProgress(activity);
    activity.runs.begun = 0;
    activity.routeActive = 0;
    activity.lineAssigned = activity.routeNear = false;
    activity.stopTimes.clear();
}

void ForgetRoute(TrackActivity& activity) {
    EndTrip(activity);
    activity.routeName.clear();
    activity.lineName.clear();
    activity.lateLineText.clear();
    activity.routeStartTime = activity.routeDepartureTime = activity.routeLastTime = 0;
    activity.routeSelectAcked = false;
    activity.selection = {};
}

void ResetTrackRouteState(int track) {
    if (!IsTrack(track)) return;
    TrackActivity& activity = gTrackActivity[track];
    RedrawDiagramRow(activity.routeName);
    // Else the unit would begin the run once more. The routes that are being sent to it go on.
    std::erase_if(activity.messageQueue, [&](const UnitMessageNode& node) {
        if (node.message[0] != kSelectRouteType) return false;
        const RouteSelection waiting = ReadRouteSelection(node.message);
        const bool isToCome = waiting.flags & kDailySelection || waiting.time > LocalClockNow();
        return waiting.route == activity.routeName && !isToCome;
    });
    ForgetRoute(activity);
    RemoveRouteAlerts(track);
    RemoveLateLinesRows(track);
    InvalidateTrackList();
    RedrawMap();
}

bool MarkRouteStopPassed(int track, int direction, int stopIndex, int32_t stopNumber) {
    const int line = IsTrack(track) ? FindBusLineByName(gTrackActivity[track].routeName) : -1;
    if (line < 0 || (direction != kForward && direction != kReturn)) return false;
    const std::vector<LineStopRecord>& stops = gBusLines[line].Direction(direction).stops;
    if (stopIndex < 0 || stopIndex >= std::ssize(stops)) return false;

    TrackActivity& activity = gTrackActivity[track];
    const LineStopRecord& stop = stops[stopIndex];
    int32_t& passed = activity.routeTravelled[direction - 1];
    if (stop.number != std::to_string(stopNumber)) return false;
    if (passed > stop.distance) return true;
    activity.routeLastLat = stop.latitude;
    activity.routeLastLon = stop.longitude;
    passed = TruncateInt(stop.distance + 1);
    return true;
}
