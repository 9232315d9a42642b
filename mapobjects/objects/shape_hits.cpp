// The hit tests of shapes, which may lie across longitude 0.
#include "mapobjects/objects/shape_hits.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "mapengine/draw/polygon_geometry.h"
#include "mapengine/streets/geometry.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"

namespace {

constexpr int kLineReach = 5, kEdgeReach = 6;  // pixels

bool IsNearerThan(double metres, int pixels) {
    return MetresToPixels(gMainView, gViewWidth, gViewHeight, TruncateInt(metres)) < pixels;
}

bool IsBetween(int64_t value, int64_t a, int64_t b) {
    return std::min(a, b) <= value && value <= std::max(a, b);
}

bool IsInBox(GeoPoint point, GeoPoint a, GeoPoint b) {
    return IsBetween(point.lat, a.lat, b.lat) &&
           IsBetween(LongitudeDifference(a.lon, point.lon), 0, LongitudeDifference(a.lon, b.lon));
}

bool IsInCircle(GeoPoint point, GeoPoint a, GeoPoint b) {
    if (!IsInBox(point, a, b)) return false;
    const GeoPoint centre{std::midpoint(a.lat, b.lat),
                          WrapLongitude(int64_t{a.lon} + LongitudeDifference(a.lon, b.lon) / 2)};
    return GeoDistance(centre.lat, centre.lon, point.lat, point.lon) <=
           GeoDistance(centre.lat, centre.lon, centre.lat, a.lon);
}

}  // namespace

bool HitTestShape(int32_t lat, int32_t lon, char kind, std::span<const GeoPoint> points) {
    if (points.size() < 2) return false;
    switch (kind) {
        case 'C': return IsInCircle({lat, lon}, points[0], points[1]);
        case 'R': return IsInBox({lat, lon}, points[0], points[1]);
        case 'P': return PointInPolygon(lat, lon, points);
        case 'L': return IsNearerThan(DistanceToPolyline({lat, lon}, points.first(2)), kLineReach);
        case 'T': return IsNearerThan(DistanceToPolyline({lat, lon}, points), kLineReach);
        default: return false;
    }
}

double DistanceToPolyline(GeoPoint point, std::span<const GeoPoint> points) {
    double least = std::numeric_limits<double>::infinity();
    for (size_t i = 1; i < points.size(); ++i)
        least = std::min(least, DistanceToSegment(point, points[i - 1], points[i]).metres);
    return least;
}

void ResumePolygonAtNearestEdge(std::vector<GeoPoint> points) {
    std::vector<double> metres;  // to the edge that ends at each point
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++)
        metres.push_back(DistanceToSegment({gMapCentreLat, gMapCentreLon}, points[before], points[i]).metres);
    const auto nearest = std::ranges::min_element(metres);
    if (nearest == metres.end() || !IsNearerThan(*nearest, kEdgeReach)) return;
    std::rotate(points.begin(), points.begin() + (nearest - metres.begin()), points.end());
    PresetToolPoints(points);
}
