// A route and its file "<name>.rte": a header of 20 bytes, the points (8 bytes each), the stops (55 bytes each).
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/geo/projection.h"

inline constexpr size_t kMaxRouteName = 8, kMaxStopName = 29, kMaxRoutePoints = 65535;

// RouteFileHeader::alertFlags: what the unit does on its return to the route, and on leaving it.
enum RouteAlertFlag : uint8_t {
    kReturnEvent = 1,
    kReturnPosition = 2,
    kReturnEmergency = 4,
    kDeviationEvent = 8,
    kDeviationHistory = 16,
    kDeviationPosition = 32,
    kDeviationEmergency = 64,
};

// The file also holds the numbers of points and stops here.
struct RouteFileHeader {
    std::string name;
    uint8_t alertFlags = 0;
    uint32_t serial = 0;         // the time of writing, by which units tell the versions of a route apart
    uint16_t alertDistance = 0;  // metres; 0 = the default
};

using RoutePoint = GeoPoint;

// RouteStopData::pointFlags
inline constexpr uint8_t kDiagramStop = 1, kNewZone = 2, kSignStop = 4;
// With gLineDiagramOption this bit of arrivalActionsA repeats kDiagramStop.
inline constexpr uint8_t kDiagramActionBit = 2;
inline constexpr int kRadiusBits = 10, kRadiusMask = (1 << kRadiusBits) - 1;

// Times are seconds; a latest time of 0 means no window. An action byte holds two groups of the bits event, history,
// message and alert: A for early and on time, B for overdue and late.
struct RouteStopData {
    bool operator==(const RouteStopData&) const = default;

    uint16_t radiusZone = 0;  // the radius in metres, and above its bits the zone
    uint16_t arrivalTime = 0;
    uint16_t arrivalEarliest = 0;
    uint16_t arrivalLatest = 0;
    uint16_t departureTime = 0;
    uint16_t departureEarliest = 0;
    uint16_t departureLatest = 0;
    uint8_t arrivalActionsA = 0;
    uint8_t arrivalActionsB = 0;
    uint8_t departureActionsA = 0;
    uint8_t departureActionsB = 0;
    uint8_t pointFlags = 0;
    std::string name = {};
    int32_t stopNumber = 0;  // 0 = none
};

struct RouteStopRecord : RouteStopData {
    bool operator==(const RouteStopRecord&) const = default;

    uint16_t pointIndex = 0;  // in a damaged file it may lie beyond the points
};

struct Route {
    RouteFileHeader header;
    std::vector<RoutePoint> points;
    std::vector<RouteStopRecord> stops;
};

// Names of routes and lines come from outside: one that is no plain file name gives the empty text, under which no file
// opens.
std::string RouteFileName(std::string_view name, std::string_view extension = ".rte");

// Nothing for a file that is missing or shorter than its header says.
std::optional<Route> ReadRouteFile(const std::string& path);

// On failure, and for more points or stops than the header can count, the old file stays. Nobody is told.
bool WriteRouteFile(const std::string& path, const Route& route);

// As a file holds them: in the order of the points, with their zones.
std::vector<RouteStopRecord> ArrangedStops(std::vector<RouteStopRecord> stops);
// Those that lie on a point.
std::vector<RouteStopRecord> SoundStops(const Route& route);

struct MeasuredRoute : Route {
    std::vector<double> distances;  // metres along the route to each point

    double Length() const { return distances.empty() ? 0 : distances.back(); }
};

// The route of the data folder with this name; null when it cannot be read. It is kept in memory until its file
// changes.
std::shared_ptr<const MeasuredRoute> FindRoute(std::string_view name);

// The same, but null also for a route without stops.
std::shared_ptr<const MeasuredRoute> LoadRouteFile(std::string_view name);
