// Writes the routes and the schedules of a large bus company.
#include "bench/bus_lines.h"

#include <vector>

#include "base/files.h"
#include "base/scan.h"
#include "bench/fleet.h"
#include "model/formats.h"
#include "model/line_names.h"
#include "model/track_tables.h"
#include "routes/lines/bus_lines.h"
#include "routes/local_clock.h"
#include "routes/schedules/schedule_file.h"

namespace {

std::string RouteName(int line, int direction) {
    return Format("%03d0%d000", line + 1, direction);
}

}  // namespace

Route LongRoute(const std::string& name, int points, const std::function<GeoPoint(int)>& place) {
    Route route{{name, 0, 1, 0}, {}, {}};
    const bool back = DirectionOfLine(name) == kReturn;
    for (int i = 0; i < points; ++i) route.points.push_back(place(back ? points - 1 - i : i));
    for (int i = 0; i < points / kPointsPerStop; ++i)
        route.stops.push_back({{.arrivalTime = 30,
                                .departureTime = 10,
                                .pointFlags = uint8_t(i % 4 ? kDiagramStop : kDiagramStop | kSignStop),
                                .name = Format("Stop number %d", i),
                                .stopNumber = 1000 + i},
                               uint16_t(i * kPointsPerStop)});
    return route;
}

void WriteLines(const std::function<GeoPoint(int, int)>& place) {
    for (int line = 0; line < kLines; ++line) {
        AppendTextLine(kAllLinesFile, Format("%s,Town,,Line %d,,", RouteName(line, kForward), line + 1));
        for (const int direction : {kForward, kReturn}) {
            std::vector<std::string> runs;
            for (int start = 0; start < kSecondsPerDay; start += 600)
                runs.push_back(Format("%s-%s-%s-%d", FleetName(line), HourAndMinute(start), HourAndMinute(start + 1800),
                                      direction));
            const std::string name = RouteName(line, direction);
            WriteSchedule(name, runs);
            WriteRouteFile(RouteFileName(name),
                           LongRoute(name, kPointsOfLine, [&](int point) { return place(line, point); }));
        }
    }
}

void PutOnLine(int track, int line, int direction) {
    TrackActivity& activity = gTrackActivity[track];
    activity.routeName = RouteName(line, direction);
    activity.routeActive = activity.lineAssigned = true;
}
