// The lines of the file are "name,latitude,longitude,radius in metres,display name"; the angles are DDMMSS.ss.
#include "alerts/regions/circles.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "gateway/server_files.h"

namespace {

std::vector<std::string> Lines() {
    return LinesOf(kCirclesFile);
}

// Some moment between 2001 and 2017, by the line's FNV-1a hash.
uint32_t TimeOfLine(const std::string& line) {
    uint32_t hash = 2166136261;
    for (const uint8_t byte : line) hash = (hash ^ byte) * 16777619;
    return 1'000'000'000 + hash % 500'000'000;
}

std::optional<AlertRegion> CircleOfLine(const std::string& line) {
    constexpr double kMostLatitude = 850'000, kMostLongitude = 3'600'000, kMostRadius = 500'000;
    std::string name, displayName;
    double lat = 0, lon = 0, radius = 0;
    if (Scan(line, "%[^,],%f,%f,%f,%[^\r]", name, lat, lon, radius, displayName) < 4) return {};
    if (std::abs(lat) > kMostLatitude || std::abs(lon) > kMostLongitude || radius <= 0 || radius > kMostRadius)
        return {};
    AlertRegion circle = MakeAlertRegion(name, 'C', CirclePoints({DmsToLatitude(lat), DmsToLongitude(lon)}, radius));
    circle.displayName = displayName;
    circle.record.creationTime = TimeOfLine(line);
    return circle;
}

std::string LineOfCircle(AlertRegion circle) {
    DescribePoints(circle.record, circle.points);
    const GeoPoint centre = circle.Centre();
    std::string name = circle.Name();  // an old one may have a comma, which would end the field
    std::ranges::replace(name, ',', ' ');
    return Format("%s,%.2lf,%.2lf,%ld,%s", name, LatitudeToDms(centre.lat), LongitudeToDms(centre.lon),
                  std::max(NearestInt(circle.Radius()), 1), circle.displayName);
}

}  // namespace

std::vector<AlertRegion> ReadCircles() {
    std::vector<AlertRegion> circles;
    for (const std::string& line : Lines())
        if (const std::optional<AlertRegion> circle = CircleOfLine(line)) circles.push_back(*circle);
    return circles;
}

bool WriteCircles(const std::vector<AlertRegion>& regions) {
    // A circle that has not changed keeps its very line, however that was written, and so its creation time.
    std::map<std::string, std::string> oldLines;
    for (const std::string& line : Lines())
        if (const std::optional<AlertRegion> circle = CircleOfLine(line)) oldLines[LineOfCircle(*circle)] = line;

    std::vector<std::string> lines;
    for (const AlertRegion& region : regions) {
        if (region.record.shape != 'C' || region.points.empty()) continue;
        const std::string line = LineOfCircle(region);
        lines.push_back(oldLines.contains(line) ? oldLines[line] : line);
    }
    MarkServerFileChanged(kCirclesFile);
    return WriteTextLines(kCirclesFile, lines);
}
