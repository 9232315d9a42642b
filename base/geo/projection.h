// Positions, the view of a map window, distances and clipping.
// A latitude or longitude counts hundredths of an arc-second; longitudes run eastward from 0 to 129,599,999.
#pragma once

#include <cstdint>

#include "platform/types.h"

inline constexpr int32_t kUnitsPerDegree = 360'000;
inline constexpr int32_t kFullTurn = 129'600'000;
inline constexpr int32_t kHalfTurn = 64'800'000;
inline constexpr int32_t kPoleLatitude = 90 * kUnitsPerDegree;
inline constexpr int32_t kViewLatitudeLimit = 32'040'000;  // 89 degrees
inline constexpr double kRadiansPerUnit = 4.8481368110953707e-8;
inline constexpr double kMetresPerUnit = 0.30769277777777776;
inline constexpr double kUnitsPerMetre = 3.249995034729808;
inline constexpr double kMetresPerMile = 1609;

struct GeoPoint {
    int32_t lat = 0;
    int32_t lon = 0;

    bool operator==(const GeoPoint&) const = default;
};

// What a map window shows. Its size in pixels is kept by the window; y = height is the southern edge.
struct MapView {
    int32_t southLat = 0;
    int32_t westLon = 0;
    double latUnitsPerPixel = 1;
    double lonUnitsPerPixel = 1;
    const int32_t* fixedWidthMetres = nullptr;  // when set, the width of the window whatever the scales say
};

// floor(value + 0.5), and the value cut toward zero; both stop at the ends of the 32-bit range.
int32_t NearestInt(double value);
int32_t TruncateInt(double value);

// The same meridian within 0 .. 129,599,999.
int32_t WrapLongitude(int64_t lon);

// How far `to` lies east of `from` the short way round; negative to the west.
int32_t LongitudeDifference(int32_t from, int32_t to);

// Makes the view `widthMetres` wide around the centre, moved off the poles where needed.
void SetViewScale(MapView& view, int width, int height, double widthMetres, int32_t lat, int32_t lon);

// Centres the view anew at its present scale; does nothing while `fixedWidthMetres` is set.
void SetViewScaleMetres(MapView& view, int width, int height, int32_t lat, int32_t lon);

POINT GeoToScreen(const MapView& view, int width, int height, int32_t lat, int32_t lon);
GeoPoint ScreenToGeo(const MapView& view, int width, int height, int32_t x, int32_t y);

int32_t PixelsToMetres(const MapView& view, int width, int height, int32_t pixels);
int32_t MetresToPixels(const MapView& view, int width, int height, int32_t metres);

// Metres along the great circle.
double GeoDistance(int32_t lat1, int32_t lon1, int32_t lat2, int32_t lon2);

// Metres on the plane plus 0.5, so that cutting gives the nearest metre. `lonFactor` is the cosine of the latitude.
double FlatDistance(int32_t lat1, int32_t lon1, int32_t lat2, int32_t lon2, double lonFactor);

// Whole degrees clockwise from north, 0 to 359, from the first point to the second.
int BearingBetween(int32_t lat1, int32_t lon1, int32_t lat2, int32_t lon2);

// Moves the ends of a segment onto the edges of the rectangle (edges included). False when it lies outside.
bool ClipSegment(int32_t& x1, int32_t& y1, int32_t& x2, int32_t& y2, int32_t xmin, int32_t ymin, int32_t xmax,
                 int32_t ymax);

constexpr double kKmhPerMetrePerSecond = 3.6;
