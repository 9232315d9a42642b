// Polygons as numbers.
#include "mapengine/draw/polygon_geometry.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// The ray from the point runs towards greater `along`.
struct RayPoint {
    int64_t along;
    int64_t across;
};

enum class Hit { Miss, Crossing, Boundary };

Hit RayMeetsEdge(RayPoint point, RayPoint a, RayPoint b, bool onEarth) {
    if (point.along == b.along && point.across == b.across) return Hit::Boundary;
    if (a.along < point.along && b.along < point.along) return Hit::Miss;
    if (a.across == b.across) {
        return point.across == a.across && std::min(a.along, b.along) <= point.along ? Hit::Boundary : Hit::Miss;
    }
    int64_t span = b.across - a.across, offset = point.across - a.across;
    const bool overSeam = onEarth && std::abs(span) >= kHalfTurn;
    if (((a.across > point.across) != (b.across > point.across)) == overSeam) return Hit::Miss;
    if (overSeam) span -= span > 0 ? kFullTurn : -kFullTurn;
    if (span == 0) return Hit::Miss;
    if (onEarth && std::abs(offset) > kHalfTurn) offset -= offset > 0 ? kFullTurn : -kFullTurn;
    const double crossing = std::trunc(a.along + double(b.along - a.along) * offset / span);
    return crossing == point.along ? Hit::Boundary : crossing > point.along ? Hit::Crossing : Hit::Miss;
}

template <class Point>
bool Inside(RayPoint point, std::span<const Point> points, LONG Point::*along, LONG Point::*across, bool onEarth) {
    bool inside = false;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        const Point &a = points[before], &b = points[i];
        const Hit hit = RayMeetsEdge(point, {a.*along, a.*across}, {b.*along, b.*across}, onEarth);
        if (hit == Hit::Boundary) return true;
        inside ^= hit == Hit::Crossing;
    }
    return inside;
}

// The metres inside the polygon along `lat`, which is one of the two lines of the band.
double WidthOfBand(std::span<const GeoPoint> points, int32_t upper, int32_t lower, int32_t lat) {
    std::vector<double> crossings;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        const GeoPoint a = points[before], b = points[i];
        if (std::max(a.lat, b.lat) < upper || std::min(a.lat, b.lat) > lower) continue;
        const double from = LongitudeDifference(points[0].lon, a.lon), to = LongitudeDifference(points[0].lon, b.lon);
        crossings.push_back(std::lerp(from, to, (double(lat) - a.lat) / (double(b.lat) - a.lat)));
    }
    std::ranges::sort(crossings);
    double units = 0;
    for (size_t i = 1; i < crossings.size(); i += 2) units += crossings[i] - crossings[i - 1];
    return units * kMetresPerUnit * std::cos(lat * kRadiansPerUnit);
}

}  // namespace

bool PointInPolygon(int32_t lat, int32_t lon, std::span<const GeoPoint> points) {
    return Inside({lat, lon}, points, &GeoPoint::lat, &GeoPoint::lon, true);
}

bool PointInPixelPolygon(int x, int y, std::span<const POINT> points) {
    return Inside({x, y}, points, &POINT::x, &POINT::y, false);
}

// The sum of the trapezoids between the latitudes of the corners.
double PolygonArea(std::span<const GeoPoint> points) {
    std::vector<int32_t> lines;
    for (const GeoPoint point : points) lines.push_back(point.lat);
    std::ranges::sort(lines);
    double area = 0;
    for (size_t i = 1; i < lines.size(); ++i) {
        const int32_t upper = lines[i], lower = lines[i - 1];
        if (upper == lower) continue;
        const double widths = WidthOfBand(points, upper, lower, upper) + WidthOfBand(points, upper, lower, lower);
        area += widths * (double(upper) - lower) * kMetresPerUnit / 2;
    }
    return area;
}
