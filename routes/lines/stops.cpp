// Checks a line's routes and measures where their stops lie.
#include "routes/lines/stops.h"

#include <algorithm>
#include <memory>

#include "base/files.h"
#include "base/geo/projection.h"
#include "base/scan.h"
#include "integration/clients/fields.h"
#include "model/line_names.h"
#include "model/track_tables.h"
#include "platform/file.h"
#include "routes/route_file.h"

namespace {

bool IsImpossible(RoutePoint point) {
    return point.lat > kPoleLatitude || point.lat < -kPoleLatitude || point == RoutePoint{};
}

std::string NumberText(const RouteStopRecord& stop) {
    return stop.stopNumber == 0 ? "" : std::to_string(uint32_t(stop.stopNumber));
}

std::string LineStopsLine(const std::string& name, const Route& route) {
    std::string text = Format("$LineStops,%s,%d,", name.substr(0, name.find('.')), route.stops.size());
    for (const RouteStopRecord& stop : route.stops)
        if (stop.stopNumber != 0) text += NumberText(stop) + ',';
    return AsDbLine(text);
}

LineStopRecord LineStopOf(const RouteStopRecord& record, const MeasuredRoute& route, const StopSigns& signs) {
    LineStopRecord stop;
    stop.number = NumberText(record);
    stop.name = record.name;
    stop.distance = route.distances[record.pointIndex];
    stop.share = route.Length() > 0 ? stop.distance / route.Length() * 100 : 0;
    stop.latitude = route.points[record.pointIndex].lat;
    stop.longitude = route.points[record.pointIndex].lon;
    stop.defaultTimes = stop.times = {record.arrivalTime, record.departureTime};
    const bool hasSign = !stop.number.empty() && signs.contains(stop.number);
    stop.diagramStop = hasSign || (record.pointFlags & kDiagramStop);
    if (hasSign || (record.pointFlags & kSignStop)) stop.flags |= kAnnouncedStop;
    if (record.arrivalActionsA & kDiagramActionBit) stop.flags |= kSecondDirectionStop;
    return stop;
}

}  // namespace

StopSigns LoadStopSigns() {
    StopSigns signs;
    for (const std::string& line : ReadTextLines("stopSigns.txt").value_or(std::vector<std::string>()))
        if (uint32_t number = 0; Scan(line, "%ld", number) == 1 && number != 0) signs.insert(std::to_string(number));
    for (const TrackRecord& track : gTracks)
        if (track.kind != kHistoryTrack) signs.insert(track.name);
    return signs;
}

std::string ParseRouteFile(BusLineRecord& line, const StopSigns& signs, std::vector<std::string>& announcements) {
    for (const int direction : DirectionsOf(line.name)) {
        const std::string file = RouteFileName(line.NameOf(direction));
        const std::shared_ptr<const MeasuredRoute> route = FindRoute(line.NameOf(direction));
        if (!route && FileExists(file)) return Format("Problem in file,%s,", file);
        if (!route) continue;
        if (const auto point = std::ranges::find_if(route->points, IsImpossible); point != route->points.end())
            return Format("Problem in file,%s, Coord=%d,", file, point - route->points.begin());
        announcements.push_back(LineStopsLine(line.name, *route));

        LineDirection& way = line.Direction(direction);
        for (const RouteStopRecord& stop : route->stops) {
            if (stop.pointIndex >= route->points.size())
                return Format("Problem in file,%s, CheckCoord=%d,", file, way.stops.size());
            way.stops.push_back(LineStopOf(stop, *route, signs));
            way.plannedSeconds = int32_t(std::min<int64_t>(int64_t{way.plannedSeconds} + stop.arrivalTime, INT32_MAX));
            way.namedDiagramStops += (stop.pointFlags & kDiagramStop) && !stop.name.empty();
        }
    }
    return {};
}
