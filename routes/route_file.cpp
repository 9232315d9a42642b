// The bytes of a route file, and the routes that are kept in memory.
#include "routes/route_file.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <unordered_map>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "base/files.h"
#include "base/geo/projection.h"
#include "model/login_state.h"
#include "platform/file.h"

namespace {

constexpr size_t kPointBytes = 8, kStopBytes = 55;

constexpr uint16_t RouteStopData::*kWords[] = {&RouteStopData::radiusZone,      &RouteStopData::arrivalTime,
                                               &RouteStopData::arrivalEarliest, &RouteStopData::arrivalLatest,
                                               &RouteStopData::departureTime,   &RouteStopData::departureEarliest,
                                               &RouteStopData::departureLatest};
constexpr uint8_t RouteStopData::*kBytes[] = {&RouteStopData::arrivalActionsA, &RouteStopData::arrivalActionsB,
                                              &RouteStopData::departureActionsA, &RouteStopData::departureActionsB,
                                              &RouteStopData::pointFlags};

struct KeptRoute {
    FileInfo file;
    std::shared_ptr<const MeasuredRoute> route;
};
std::unordered_map<std::string, KeptRoute> gKeptRoutes;

RouteStopRecord ReadStop(ByteReader& file) {
    RouteStopRecord stop;
    stop.pointIndex = file.U16();
    for (const auto field : kWords) stop.*field = file.U16();
    for (const auto field : kBytes) stop.*field = file.U8();
    stop.name = file.Text(kMaxStopName + 1).substr(0, kMaxStopName);
    stop.stopNumber = file.I32();
    return stop;
}

void WriteStop(ByteWriter& file, const RouteStopRecord& stop) {
    file.U16(stop.pointIndex);
    for (const auto field : kWords) file.U16(stop.*field);
    for (const auto field : kBytes) file.U8(stop.*field);
    file.Text(stop.name, kMaxStopName + 1).U32(stop.stopNumber);
}

std::shared_ptr<const MeasuredRoute> ReadAndMeasure(const std::string& path) {
    std::optional<Route> route = ReadRouteFile(path);
    if (!route) return nullptr;
    MeasuredRoute measured{std::move(*route), {}};
    const std::vector<RoutePoint>& points = measured.points;
    for (size_t i = 0; i < points.size(); ++i) {
        const RoutePoint from = points[i > 0 ? i - 1 : 0];
        measured.distances.push_back(measured.Length() + GeoDistance(from.lat, from.lon, points[i].lat, points[i].lon));
    }
    return std::make_shared<const MeasuredRoute>(std::move(measured));
}

}  // namespace

std::string RouteFileName(std::string_view name, std::string_view extension) {
    return PlainFileName(name) ? std::string(name).append(extension) : std::string();
}

std::optional<Route> ReadRouteFile(const std::string& path) {
    const std::optional<std::string> bytes = ReadWholeFile(path);
    if (!bytes) return {};
    ByteReader file(*bytes);
    Route route;
    route.header.name = file.Text(kMaxRouteName + 1).substr(0, kMaxRouteName);
    route.header.alertFlags = file.U8();
    route.header.serial = file.U32();
    route.header.alertDistance = file.U16();
    const size_t points = file.U16(), stops = file.U16();
    if (!file.Ok() || file.Remaining() < points * kPointBytes + stops * kStopBytes) return {};
    for (size_t i = 0; i < points; ++i) route.points.push_back({file.I32(), file.I32()});
    for (size_t i = 0; i < stops; ++i) route.stops.push_back(ReadStop(file));
    return route;
}

bool WriteRouteFile(const std::string& path, const Route& route) {
    if (path.empty() || route.points.size() > kMaxRoutePoints || route.stops.size() > kMaxRoutePoints) return false;
    const RouteFileHeader& header = route.header;
    ByteWriter file;
    file.Text(header.name, kMaxRouteName + 1).U8(header.alertFlags).U32(header.serial).U16(header.alertDistance);
    file.U16(route.points.size()).U16(route.stops.size());
    for (const RoutePoint& point : route.points) file.U32(point.lat).U32(point.lon);
    for (const RouteStopRecord& stop : route.stops) WriteStop(file, stop);
    gKeptRoutes.erase(FileNamePart(path));  // two writes may fall into one tick of the file system's clock
    return ReplaceFile(path, AsText(file.bytes));
}

std::vector<RouteStopRecord> ArrangedStops(std::vector<RouteStopRecord> stops) {
    std::ranges::stable_sort(stops, {}, &RouteStopRecord::pointIndex);
    int zone = 0;
    for (RouteStopRecord& stop : stops) {
        stop.pointFlags &= kDiagramStop | kNewZone | kSignStop;
        if (stop.pointFlags & kNewZone) ++zone;
        stop.radiusZone = uint16_t((stop.radiusZone & kRadiusMask) | zone << kRadiusBits);
        if (!gLineDiagramOption) continue;
        stop.arrivalActionsA &= ~kDiagramActionBit;
        if (stop.pointFlags & kDiagramStop) stop.arrivalActionsA |= kDiagramActionBit;
    }
    return stops;
}

std::vector<RouteStopRecord> SoundStops(const Route& route) {
    std::vector<RouteStopRecord> stops = route.stops;
    std::erase_if(stops, [&](const RouteStopRecord& stop) { return stop.pointIndex >= route.points.size(); });
    return stops;
}

std::shared_ptr<const MeasuredRoute> FindRoute(std::string_view name) {
    const std::string path = RouteFileName(name);
    const std::optional<FileInfo> file = path.empty() ? std::nullopt : GetFileInfo(path);
    if (!file) {
        gKeptRoutes.erase(path);
        return nullptr;
    }
    KeptRoute& kept = gKeptRoutes[path];
    if (kept.file != *file) kept = {*file, ReadAndMeasure(path)};
    return kept.route;
}

std::shared_ptr<const MeasuredRoute> LoadRouteFile(std::string_view name) {
    const std::shared_ptr<const MeasuredRoute> route = FindRoute(name);
    return route && !route->stops.empty() ? route : nullptr;
}
