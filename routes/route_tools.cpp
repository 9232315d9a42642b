// New serials, lists of stops, and the route between two regions.
#include "routes/route_tools.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <memory>
#include <optional>

#include "alerts/regions/record.h"
#include "alerts/regions/regions.h"
#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/line_names.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/long_work.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kStopNamesFile[] = "StopNames.lst", kRouteStopsFile[] = "routeStops.txt";

std::deque<std::function<void()>> gWaiting;  // each writes a file

bool SaveRoute(const std::string& name, Route route) {
    const std::shared_ptr<const MeasuredRoute> old = FindRoute(name);
    route.header.name = name;
    route.header.serial = NextRouteSerial(old ? old->header.serial : 0);
    const bool written = WriteRouteFile(RouteFileName(name), route);
    if (!written) NoteNotWritten(RouteFileName(name));
    return written;
}

void WriteList(const char* path, const std::vector<std::string>& lines) {
    if (!WriteTextLines(path, lines)) NoteNotWritten(path);
}

RouteStopRecord RegionStop(uint16_t pointIndex) {
    constexpr uint8_t kEventAndMessage = 0x50;  // when on time, and when late
    return {{.radiusZone = 100,
             .arrivalTime = 60,
             .arrivalActionsA = kEventAndMessage,
             .arrivalActionsB = kEventAndMessage,
             .departureActionsA = kEventAndMessage,
             .departureActionsB = kEventAndMessage,
             .pointFlags = kDiagramStop},
            pointIndex};
}

}  // namespace

uint32_t NextRouteSerial(uint32_t before) {
    static uint32_t last = 0;
    return last = std::max({last + 1, CurrentUnixTime(), before + 1});
}

void RestampRouteFileHeader(const std::string& name) {
    const std::shared_ptr<const MeasuredRoute> route = LoadRouteFile(name);
    if (route && !route->points.empty()) SaveRoute(name, *route);
}

void WriteRoutes(const std::vector<Route>& routes) {
    for (const Route& route : routes) gWaiting.push_back([route] { SaveRoute(route.header.name, route); });
}

void RestampAllRouteFiles() {
    for (const std::string& name : AllRouteNames()) gWaiting.push_back([name] { RestampRouteFileHeader(name); });
}

void WriteWaitingRoutes(bool all) {
    for (const LongWork turn(gMainWindow); !gWaiting.empty() && (all || !turn.IsPauseDue()); gWaiting.pop_front())
        gWaiting.front()();
}

void WriteAllStopNames() {
    std::vector<std::string> lines;
    for (const std::string& name : AllRouteNames()) {
        const std::shared_ptr<const MeasuredRoute> route = FindRoute(name);
        if (!route) continue;
        for (const RouteStopRecord& stop : route->stops)
            lines.push_back(Format("P(%d),%ld,%s", stop.pointIndex, stop.stopNumber, stop.name));
    }
    WriteList(kStopNamesFile, lines);
    RestampAllRouteFiles();
}

void ExportRouteStops() {
    constexpr char kRule[] = "========================";
    std::vector<std::string> lines;
    for (const BusLineRecord& line : gBusLines) {
        for (const int direction : DirectionsOf(line.name)) {
            lines.insert(lines.end(), {kRule, line.NameOf(direction) + ".rte", kRule});
            for (const LineStopRecord& stop : line.Direction(direction).stops) {
                const std::string text = Format("%s ,%s, %.2lf,%.2lf,", stop.number, stop.name,
                                                LatitudeToDms(stop.latitude), LongitudeToDms(stop.longitude));
                lines.insert(lines.end(), {"", text, ",,,,"});
            }
            lines.emplace_back();
        }
    }
    WriteList(kRouteStopsFile, lines);
}

std::string ParseRouteRecord(const std::string& key) {
    constexpr size_t kRegionName = 3;
    if (key.size() != 2 * kRegionName) return {};
    const AlertRegion* from = FindAlertRegionByName(key.substr(0, kRegionName));
    const AlertRegion* to = FindAlertRegionByName(key.substr(kRegionName));
    if (!from || !to) return {};
    const std::string name = from->ShownName() + "01" + to->ShownName();
    if (!PlainFileName(name)) return {};
    if (FileExists(RouteFileName(name))) return name;
    return SaveRoute(name, {{}, {from->Centre(), to->Centre()}, {RegionStop(0), RegionStop(1)}}) ? name : "";
}
