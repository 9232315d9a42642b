// Routes, and the stops of the current route, from the text files of planning programs.
#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "routes/editor/editor.h"
#include "routes/route_progress.h"
#include "routes/route_tools.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"

namespace {

constexpr double kStopReach = 50;  // metres
constexpr int kFirstReturnStop = 2000;

bool IsNear(GeoPoint a, GeoPoint b) {
    return GeoDistance(a.lat, a.lon, b.lat, b.lon) <= kStopReach;
}

// Behind the first point or segment that it is near.
std::optional<size_t> PlaceInRoute(RoutePoint stop) {
    const std::vector<RoutePoint>& points = gRoutePoints;
    for (size_t i = 0; i < points.size(); ++i)
        if (IsNear(stop, points[i]) ||
            (i + 1 < points.size() && ProjectRouteDistance(stop, points[i], points[i + 1]) <= kStopReach))
            return i + 1;
    return std::nullopt;
}

void ImportStop(RoutePoint stop, int32_t number) {
    if (FindCheckPointAt(stop)) {
        for (CheckPointRecord& check : gCheckPoints)
            if (PositionOf(check) == stop) check.stopNumber = number;
        return;
    }
    const auto same = std::ranges::find(gRoutePoints, stop);
    const std::optional<size_t> index = same == gRoutePoints.end() ? PlaceInRoute(stop) : same - gRoutePoints.begin();
    if (!index || index == 0) return;
    InsertRoutePoint(*index, stop);

    const auto near =
        std::ranges::find_if(gCheckPoints, [&](const auto& check) { return IsNear(stop, PositionOf(check)); });
    if (near == gCheckPoints.end()) return AddCheckPoint(stop, NewCheckPoint(1, number));
    near->pointIndex = uint16_t(*index);
    near->stopNumber = number;
    near->pointFlags |= kDiagramStop;
}

void NameDiagramStops() {
    const std::vector<std::string> names = LinesOf(RouteFileName(CurrentRouteName(), ".stp"));
    std::vector<CheckPointRecord*> stops;
    for (CheckPointRecord& check : gCheckPoints)
        if (check.pointFlags & kDiagramStop) stops.push_back(&check);
    std::ranges::stable_sort(stops, {}, &CheckPointRecord::pointIndex);
    for (size_t i = 0; names.size() == stops.size() && i < stops.size(); ++i)
        stops[i]->name = names[i].substr(0, kMaxStopName);
}

// One line of an export: a point of a route, which may be a stop.
struct ExportLine {
    int32_t line = 0, second = 0, third = 0, key = 0;
    double lon = 0, lat = 0;  // millionths of a degree
    int32_t unused = 0, stopKind = 0;
    int16_t time = 0, early = 0, late = 0;

    bool Read(const std::string& text) {
        return Scan(text, "%d;%d;%d;%d;%lf;%lf;%d;%d;%hd;%hd;%hd;", line, second, third, key, lon, lat, unused,
                    stopKind, time, early, late) >= 6;
    }
};

void AddExportLine(Route& route, const ExportLine& line) {
    constexpr int kFirstStop = 1, kLastStop = 999;
    const auto units = [](double millionths) { return TruncateInt(millionths * kUnitsPerDegree / 1e6); };
    route.header.name = Format("%d-%d%d%d", line.line, line.second, line.third, line.key);
    route.points.push_back({units(line.lat), WrapLongitude(units(line.lon))});
    if (line.stopKind < kFirstStop) return;

    RouteStopRecord stop{{.radiusZone = kDefaultStopRadius,
                          .arrivalTime = StopSeconds(line.time),
                          .arrivalEarliest = StopSeconds(line.time - line.early),
                          .arrivalLatest = StopSeconds(line.time + line.late),
                          .departureTime = line.stopKind != kLastStop},
                         uint16_t(route.points.size() - 1)};
    if (line.stopKind == kFirstStop) {
        stop.departureActionsA = stop.departureActionsB = kReportBoth;
    } else {
        stop.arrivalActionsA = kReportBoth;
        stop.arrivalActionsB = kReportUpper;
    }
    route.stops.push_back(stop);
}

std::vector<Route> RoutesOfExport(const std::vector<std::string>& lines) {
    constexpr uint16_t kAlertDistance = 200;
    std::vector<Route> routes;
    std::optional<int32_t> key;
    for (const std::string& text : lines) {
        ExportLine line;
        if (!line.Read(text)) continue;
        if (key != line.key) routes.push_back({{"", kDeviationEvent | kDeviationEmergency, 0, kAlertDistance}});
        key = line.key;
        AddExportLine(routes.back(), line);
    }
    return routes;
}

std::optional<RoutePoint> FindSavedLocation(const std::vector<std::string>& locations, const std::string& sought) {
    for (const std::string& line : locations) {
        std::string name;
        RoutePoint point;
        if (Scan(line, "%[^,],%ld, %ld", name, point.lat, point.lon) == 3 && name == sought) return point;
    }
    return std::nullopt;
}

}  // namespace

// The fifth character of a route's name is its direction, and the stops of the way back have the high numbers.
void ImportRouteStopsFromText() {
    const std::string name = CurrentRouteName();
    if (name.size() < 5 || (name[4] != '1' && name[4] != '2')) return;
    for (const std::string& line : LinesOf(RouteFileName(name.substr(0, name.rfind('-')), ".txt"))) {
        int32_t number = 0;
        double lon = 0, lat = 0;
        if (Scan(line, "%d,%lf,%lf", number, lon, lat) == 3 && (number >= kFirstReturnStop) == (name[4] == '2'))
            ImportStop({DmsToLatitude(lat), DmsToLongitude(lon)}, number);
    }
    NameDiagramStops();
    RedrawMap();
}

// A line is "number,name,time", or "number,name" with the time in the two characters before a '('.
void ImportCheckPointInfo() {
    for (const std::string& line : LinesOf(RouteFileName(CurrentRouteName(), ".checkPointsInfo"))) {
        int32_t number = 0;
        int16_t time = 0;
        std::string name;
        bool timed = Scan(line, "%ld,%[^,],%hd", number, name, time) == 3;
        if (const size_t bracket = line.find('('); !timed && bracket != line.npos) {
            timed = true;
            Scan(line.substr(std::max<size_t>(bracket, 2) - 2), "%hd", time);
        }
        for (CheckPointRecord& check : gCheckPoints) {
            if (number == 0 || check.stopNumber != number) continue;
            check.name = name.substr(0, kMaxStopName);
            if (!timed) continue;
            check.arrivalTime = std::max<int>(time, 1);
            check.arrivalEarliest = check.arrivalLatest = 0;
        }
    }
    RedrawMap();
}

void SaveRouteFile() {
    const std::string path = ChooseFileToOpen(gMainWindow, kTextFiles);
    if (!path.empty()) WriteRoutes(RoutesOfExport(LinesOf(path)));
}

void ConvertMslToRoute() {
    constexpr uint16_t kAlertDistance = 10000;
    const std::vector<std::string> lists = FindFiles("*.msl");
    if (lists.empty()) return;
    Route route{{lists[0].substr(0, lists[0].find('.')), 0, CurrentUnixTime(), kAlertDistance}};
    const std::vector<std::string> locations = LinesOf("custom.loc");
    for (const std::string& name : LinesOf(lists[0]))
        if (const std::optional<RoutePoint> point = FindSavedLocation(locations, name)) route.points.push_back(*point);
    if (WriteRouteFile(RouteFileName(route.header.name), route)) DeleteFile(lists[0]);
}
