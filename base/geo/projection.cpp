// The plain cylindrical projection of the map windows, distances and clipping.
#include "base/geo/projection.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kSphereRadius = 6'400'000;

// Moves one end of a segment along it until its coordinate `along` lies within low .. high.
void PullInside(int32_t& along, int32_t& across, double slope, int32_t low, int32_t high) {
    const int32_t edge = along < low ? low : along > high ? high : along;
    if (edge == along) return;
    across = TruncateInt(across + std::trunc((double(edge) - along) * slope));
    along = edge;
}

bool BothBeyond(int32_t a, int32_t b, int32_t low, int32_t high) {
    return (a < low && b < low) || (a > high && b > high);
}

}  // namespace

int32_t TruncateInt(double value) {
    if (value >= INT32_MIN && value <= INT32_MAX) return static_cast<int32_t>(value);
    return value > 0 ? INT32_MAX : value < 0 ? INT32_MIN : 0;
}

int32_t NearestInt(double value) {
    const double raised = value + 0.5;
    const int32_t cut = TruncateInt(raised);
    return cut > raised && cut != INT32_MIN ? cut - 1 : cut;
}

int32_t WrapLongitude(int64_t lon) {
    const int32_t rest = static_cast<int32_t>(lon % kFullTurn);
    return rest < 0 ? rest + kFullTurn : rest;
}

int32_t LongitudeDifference(int32_t from, int32_t to) {
    const int32_t east = static_cast<int32_t>((int64_t{to} - from) % kFullTurn);
    return east > kHalfTurn ? east - kFullTurn : east < -kHalfTurn ? east + kFullTurn : east;
}

void SetViewScale(MapView& view, int width, int height, double widthMetres, int32_t lat, int32_t lon) {
    if (width <= 0 || !(widthMetres > 0)) return;
    const double metresPerPixel = widthMetres / width;
    view.fixedWidthMetres = nullptr;
    view.latUnitsPerPixel = metresPerPixel * kUnitsPerMetre;

    const double span = height * view.latUnitsPerPixel;
    view.southLat = std::max(TruncateInt(lat - span * 0.5), -kViewLatitudeLimit);
    if (view.southLat + span >= kViewLatitudeLimit) view.southLat = TruncateInt(kViewLatitudeLimit - span);

    const int32_t centre = std::clamp(TruncateInt(view.southLat + span * 0.5), -kViewLatitudeLimit, kViewLatitudeLimit);
    view.lonUnitsPerPixel = metresPerPixel / (std::cos(centre * kRadiansPerUnit) * kMetresPerUnit);
    view.westLon = WrapLongitude(TruncateInt(lon - view.lonUnitsPerPixel * width * 0.5));
}

void SetViewScaleMetres(MapView& view, int width, int height, int32_t lat, int32_t lon) {
    if (!view.fixedWidthMetres)
        SetViewScale(view, width, height, width * view.latUnitsPerPixel * kMetresPerUnit, lat, lon);
}

POINT GeoToScreen(const MapView& view, int width, int height, int32_t lat, int32_t lon) {
    double east = LongitudeDifference(view.westLon, lon);
    // The seam of the world lies opposite the middle of the window.
    if (east < (width * view.lonUnitsPerPixel - kFullTurn) * 0.5) east += kFullTurn;
    const int32_t up = NearestInt((double(lat) - view.southLat) / view.latUnitsPerPixel);
    return {NearestInt(east / view.lonUnitsPerPixel), TruncateInt(double(height) - up)};
}

GeoPoint ScreenToGeo(const MapView& view, int, int height, int32_t x, int32_t y) {
    const int32_t north = NearestInt((double(height) - y) * view.latUnitsPerPixel);
    return {TruncateInt(double(view.southLat) + north),
            WrapLongitude(int64_t{view.westLon} + NearestInt(x * view.lonUnitsPerPixel))};
}

int32_t PixelsToMetres(const MapView& view, int width, int, int32_t pixels) {
    if (view.fixedWidthMetres) return NearestInt(double(*view.fixedWidthMetres) * pixels / width);
    return NearestInt(view.latUnitsPerPixel * kMetresPerUnit * pixels);
}

int32_t MetresToPixels(const MapView& view, int width, int, int32_t metres) {
    if (view.fixedWidthMetres) return NearestInt(double(metres) / *view.fixedWidthMetres * width);
    return NearestInt(metres / (view.latUnitsPerPixel * kMetresPerUnit));
}

double GeoDistance(int32_t lat1, int32_t lon1, int32_t lat2, int32_t lon2) {
    if (lat1 == lat2 && lon1 == lon2) return 0;
    const double phi1 = lat1 * kRadiansPerUnit;
    const double phi2 = lat2 * kRadiansPerUnit;
    const double lambda = LongitudeDifference(lon1, lon2) * kRadiansPerUnit;
    const double cosine = std::sin(phi1) * std::sin(phi2) + std::cos(phi1) * std::cos(phi2) * std::cos(lambda);
    // Rounding can carry the cosine just past 1 for neighbours and antipodes.
    return std::acos(std::clamp(cosine, -1.0, 1.0)) * kSphereRadius;
}

double FlatDistance(int32_t lat1, int32_t lon1, int32_t lat2, int32_t lon2, double lonFactor) {
    const double east = LongitudeDifference(lon1, lon2) * lonFactor;
    const double north = double(lat2) - lat1;
    return std::sqrt(east * east + north * north) * kMetresPerUnit + 0.5;
}

int BearingBetween(int32_t lat1, int32_t lon1, int32_t lat2, int32_t lon2) {
    if (lat1 == lat2 && lon1 == lon2) return 0;
    constexpr double kQuarterTurn = 1.5707963267949;
    constexpr double kDegreesPerRadian = 57.295779513082195;
    const int32_t east = TruncateInt(std::cos(lat1 * kRadiansPerUnit) * LongitudeDifference(lon1, lon2));
    const double fromEast = std::atan2(double(lat2) - lat1, east);
    return (360 + TruncateInt((kQuarterTurn - fromEast) * kDegreesPerRadian)) % 360;
}

bool ClipSegment(int32_t& x1, int32_t& y1, int32_t& x2, int32_t& y2, int32_t xmin, int32_t ymin, int32_t xmax,
                 int32_t ymax) {
    if (BothBeyond(x1, x2, xmin, xmax)) return false;
    const double dx = double(x2) - x1;
    const double dy = double(y2) - y1;
    const double slope = dx == 0 ? 0 : dy / dx;
    const double inverseSlope = dy == 0 ? 0 : dx / dy;
    PullInside(x1, y1, slope, xmin, xmax);
    PullInside(x2, y2, slope, xmin, xmax);
    if (BothBeyond(y1, y2, ymin, ymax)) return false;
    PullInside(y1, x1, inverseSlope, ymin, ymax);
    PullInside(y2, x2, inverseSlope, ymin, ymax);
    return true;
}
