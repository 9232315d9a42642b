// Boxes on the round earth, and the distance from a point to a piece of street.
#include "mapengine/streets/geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kHouseOffset = 25;  // position units from the centre line

MapBounds BoxBetween(int64_t north, int64_t south, int64_t east, int64_t west) {
    const auto latitude = [](int64_t lat) { return int32_t(std::clamp<int64_t>(lat, -kHalfTurn / 2, kHalfTurn / 2)); };
    if (east - west >= kFullTurn) return {latitude(north), latitude(south), kFullTurn, 0};
    return {latitude(north), latitude(south), WrapLongitude(east), WrapLongitude(west)};
}

// On the plane around a point, in units of latitude.
struct Offset {
    double east, north;
};

Offset OffsetBetween(GeoPoint from, GeoPoint to, double lonFactor) {
    return {LongitudeDifference(from.lon, to.lon) * lonFactor, double(to.lat) - from.lat};
}

}  // namespace

bool BoxesOverlap(const MapBounds& a, const MapBounds& b) {
    if (a.south > b.north || a.north < b.south) return false;
    const bool aWraps = a.west > a.east, bWraps = b.west > b.east;
    if (aWraps && bWraps) return true;
    if (aWraps || bWraps) return a.west <= b.east || b.west <= a.east;
    return a.west <= b.east && b.west <= a.east;
}

MapBounds BoxAround(GeoPoint centre, double metres) {
    const int64_t lat = TruncateInt(metres * kUnitsPerMetre);
    const int64_t lon = TruncateInt(metres / std::abs(std::cos(centre.lat * kRadiansPerUnit) * kMetresPerUnit));
    return BoxBetween(centre.lat + lat, centre.lat - lat, centre.lon + lon, centre.lon - lon);
}

MapBounds BoxOfPixels(const MapView& view, int, int height, const RECT& pixels) {
    const auto lat = [&](int y) { return int64_t{view.southLat} + NearestInt((height - y) * view.latUnitsPerPixel); };
    const auto lon = [&](int x) { return int64_t{view.westLon} + NearestInt(x * view.lonUnitsPerPixel); };
    return BoxBetween(lat(pixels.top), lat(pixels.bottom), lon(pixels.right), lon(pixels.left));
}

MapBounds BoxOfSegment(GeoPoint a, GeoPoint b) {
    if (LongitudeDifference(a.lon, b.lon) < 0) std::swap(a, b);
    return {std::max(a.lat, b.lat), std::min(a.lat, b.lat), b.lon, a.lon};
}

MapBounds BoxOfWay(std::span<const GeoPoint> points) {
    if (points.empty()) return kNoMapBounds;
    const int32_t origin = points[0].lon;
    int32_t west = 0, east = 0;
    for (const GeoPoint point : points) {
        west = std::min(west, LongitudeDifference(origin, point.lon));
        east = std::max(east, LongitudeDifference(origin, point.lon));
    }
    const auto [south, north] = std::ranges::minmax(points, {}, &GeoPoint::lat);
    return BoxBetween(north.lat, south.lat, int64_t{origin} + east, int64_t{origin} + west);
}

SegmentDistance DistanceToSegment(GeoPoint point, GeoPoint first, GeoPoint second) {
    if (point == first) return {0, 0, kLeftSide};
    if (point == second) return {0, 1, kLeftSide};
    const double lonFactor = std::cos(point.lat * kRadiansPerUnit);
    const auto distanceTo = [&](GeoPoint end) {
        return FlatDistance(point.lat, point.lon, end.lat, end.lon, lonFactor);
    };

    const Offset street = OffsetBetween(first, second, lonFactor), place = OffsetBetween(first, point, lonFactor);
    const double along = street.east * place.east + street.north * place.north;
    const double across = street.east * place.north - street.north * place.east;
    const double squaredLength = street.east * street.east + street.north * street.north;
    const int side = across < 0 ? kRightSide : kLeftSide;
    if (along <= 0) return {distanceTo(first), 0, side};
    if (along >= squaredLength) return {distanceTo(second), 1, side};

    const double east = street.east - place.east, north = street.north - place.north;
    const double sine = std::abs(across) / std::sqrt(squaredLength * (east * east + north * north));
    return {distanceTo(second) * sine, along / squaredLength, side};
}

GeoPoint BesideStreet(GeoPoint place, GeoPoint first, GeoPoint second, int side) {
    const Offset street = OffsetBetween(first, second, std::cos(place.lat * kRadiansPerUnit));
    const double turn = side == kLeftSide ? std::numbers::pi / 2 : -std::numbers::pi / 2;
    const double angle = std::atan2(street.north, street.east) + turn;
    return {place.lat + TruncateInt(kHouseOffset * std::sin(angle)),
            WrapLongitude(int64_t{place.lon} + TruncateInt(kHouseOffset * std::cos(angle)))};
}
