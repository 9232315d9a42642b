// Between pixels of the main map, boxes and positions as text.
#include "mapobjects/map_places.h"

#include <cmath>
#include <numeric>

#include "base/geo/angles.h"
#include "base/scan.h"

MapBounds BoxAroundPixel(POINT pixel, int reach) {
    return BoxOfPixels(gMainView, gViewWidth, gViewHeight,
                       {pixel.x - reach, pixel.y - reach, pixel.x + reach, pixel.y + reach});
}

MapBounds BoxToDraw(RECT update) {
    constexpr int kReachAcross = 150, kReachDown = 50;
    InflateRect(&update, kReachAcross, kReachDown);
    return BoxOfPixels(gMainView, gViewWidth, gViewHeight, update);
}

GeoPoint MiddleOfBox(const MapBounds& box) {
    const int64_t width = int64_t{box.east} - box.west + (box.east < box.west ? kFullTurn : 0);
    return {std::midpoint(box.south, box.north), WrapLongitude(box.west + width / 2)};
}

void ShowBoxOnMap(const MapBounds& box, MarkedBy by) {
    const double width = GeoDistance(box.south, box.west, box.south, box.east);
    const double height = GeoDistance(box.south, box.west, box.north, box.west);
    ZoomMapOn(MiddleOfBox(box), std::max(width, height * gViewWidth / std::max(gViewHeight, 1)), by);
}

void ZoomToWay(std::span<const GeoPoint> points) {
    const MapBounds box = BoxOfWay(points);
    ZoomMapOn(MiddleOfBox(box), std::max(1.2 * GeoDistance(box.south, box.west, box.south, box.east),
                                         2 * GeoDistance(box.south, box.west, box.north, box.west)));
}

std::string PositionText(GeoPoint point) {
    return Format("%.2lf, %.2lf", LatitudeToDms(point.lat), LongitudeToDms(point.lon));
}

std::optional<GeoPoint> ParsePositionText(const std::string& text) {
    double latitude = 0, longitude = 0;
    if (Scan(text, "%lf , %lf", latitude, longitude) != 2) return std::nullopt;
    return PlaceOfDms(latitude, longitude);
}

std::optional<GeoPoint> PlaceOfDms(double latitude, double longitude) {
    constexpr double kPole = 90'00'00, kAllRound = 360'00'00;
    if (std::abs(latitude) > kPole || std::abs(longitude) > kAllRound) return std::nullopt;
    const GeoPoint point{DmsToLatitude(latitude), DmsToLongitude(longitude)};
    return IsOnEarth(point) ? std::optional(point) : std::nullopt;
}
