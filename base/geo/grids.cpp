// The Cassini-Soldner, transverse Mercator and UTM grids, by the usual series about a central meridian.
#include <algorithm>
#include <cmath>
#include <string_view>

#include "base/geo/datum.h"
#include "base/geo/ellipsoid.h"

namespace {

constexpr Ellipsoid kClarke1880{6'378'300.79, 1 - 6'356'566.435412772 / 6'378'300.79};
constexpr int32_t kOriginLat = 11'424'275;  // 31 44' 02.75" N
constexpr int32_t kOriginLon = 12'676'349;  // 35 12' 43.49" E
constexpr double kCassiniFalseEasting = 170'251.555;
constexpr double kCassiniFalseNorthing = 126'867.909;
constexpr int32_t kCassiniMillion = 1'000'000;

constexpr double kMercatorFalseEasting = 500'000;
constexpr double kUtmScale = 0.9996;
constexpr int32_t kUtmSouthernFalseNorthing = 10'000'000;
constexpr int32_t kUtmZoneWidth = 6 * kUnitsPerDegree;
constexpr std::string_view kUtmBands = "CDEFGHJKLMNPQRSTUVWX";  // 8 degrees each from 80 S

// The length of the meridian from the equator.
double MeridianArc(const Ellipsoid& earth, double phi) {
    const double n = earth.f / (2 - earth.f), n2 = n * n, n3 = n2 * n;
    return earth.a / (1 + n) *
           ((1 + n2 / 4) * phi - 1.5 * (n - n3 / 8) * std::sin(2 * phi) + 15.0 / 16 * n2 * std::sin(4 * phi) -
            35.0 / 48 * n3 * std::sin(6 * phi));
}

// The latitude at the end of such an arc.
double FootpointLatitude(const Ellipsoid& earth, double arc) {
    double phi = arc / earth.a;
    for (int step = 0; step < 4; ++step) phi += (arc - MeridianArc(earth, phi)) / earth.MeridianRadius(phi);
    return phi;
}

// What the series need to know of a latitude.
struct Parallel {
    Parallel(const Ellipsoid& earth, double latitude)
        : phi(latitude),
          cosine(std::cos(phi)),
          tangent(std::tan(phi)),
          t(tangent * tangent),
          normal(earth.NormalRadius(phi)),
          c(normal / earth.MeridianRadius(phi) - 1) {}

    double phi, cosine, tangent, t, normal;
    double c;  // the second eccentricity times the cosine, squared
};

GeoPoint ToUnits(double phi, double lambda, int32_t meridian) {
    return {NearestInt(phi / kRadiansPerUnit), WrapLongitude(int64_t{meridian} + NearestInt(lambda / kRadiansPerUnit))};
}

GridPoint ToMercator(const Ellipsoid& earth, int32_t meridian, double scale, int32_t lat, int32_t lon) {
    const Parallel p(earth, lat * kRadiansPerUnit);
    const double a = LongitudeDifference(meridian, lon) * kRadiansPerUnit * p.cosine, a2 = a * a;
    const double x =
        p.normal * a *
        (1 + a2 * ((1 - p.t + p.c) / 6 + a2 * (5 - 18 * p.t + p.t * p.t + 14 * p.c - 58 * p.t * p.c) / 120));
    const double y = p.normal * p.tangent * a2 *
                     (0.5 + a2 * ((5 - p.t + 9 * p.c + 4 * p.c * p.c) / 24 + a2 * (61 - 58 * p.t + p.t * p.t) / 720));
    return {NearestInt(kMercatorFalseEasting + scale * x), NearestInt(scale * (MeridianArc(earth, p.phi) + y))};
}

GeoPoint FromMercator(const Ellipsoid& earth, int32_t meridian, double scale, double easting, double northing) {
    const Parallel p(earth, FootpointLatitude(earth, northing / scale));
    const double d = (easting - kMercatorFalseEasting) / (scale * p.normal), d2 = d * d;
    const double south =
        p.tangent * (1 + p.c) * d2 *
        (0.5 - d2 * ((5 + 3 * p.t + p.c - 9 * p.t * p.c) / 24 - d2 * (61 + 90 * p.t + 45 * p.t * p.t) / 720));
    const double east =
        d * (1 - d2 * ((1 + 2 * p.t + p.c) / 6 - d2 * (5 + 28 * p.t + 24 * p.t * p.t + 6 * p.c + 8 * p.t * p.c) / 120));
    return ToUnits(p.phi - south, east / p.cosine, meridian);
}

double CassiniNorthingOfEquator() {
    return kCassiniFalseNorthing - MeridianArc(kClarke1880, kOriginLat * kRadiansPerUnit);
}

int32_t UtmMeridian(int zone) {
    return WrapLongitude(kHalfTurn + int64_t{zone} * kUtmZoneWidth - kUtmZoneWidth / 2);
}

}  // namespace

GridPoint GeoToCassiniGrid(int32_t lat, int32_t lon) {
    const Parallel p(kClarke1880, lat * kRadiansPerUnit);
    const double a = LongitudeDifference(kOriginLon, lon) * kRadiansPerUnit * p.cosine, a2 = a * a;
    const double x = p.normal * a * (1 - p.t * a2 * (1.0 / 6 + a2 * (8 - p.t + 8 * p.c) / 120));
    const double y =
        MeridianArc(kClarke1880, p.phi) + p.normal * p.tangent * a2 * (0.5 + a2 * (5 - p.t + 6 * p.c) / 24);
    return {NearestInt(kCassiniFalseEasting + x), NearestInt(CassiniNorthingOfEquator() + kCassiniMillion + y)};
}

GeoPoint CassiniGridToGeo(int32_t easting, int32_t northing) {
    // The grid reaches less than half a million metres north of its false origin, so a larger figure has the million.
    if (northing >= kCassiniMillion / 2) northing -= kCassiniMillion;
    const Parallel p(kClarke1880, FootpointLatitude(kClarke1880, northing - CassiniNorthingOfEquator()));
    const double d = (easting - kCassiniFalseEasting) / p.normal, d2 = d * d;
    const double south = p.tangent * (1 + p.c) * d2 * (0.5 - d2 * (1 + 3 * p.t) / 24);
    const double east = d * (1 - p.t * d2 * (1.0 / 3 - d2 * (1 + 3 * p.t) / 15));
    return ToUnits(p.phi - south, east / p.cosine, kOriginLon);
}

GridPoint GeoToTmGrid(int32_t lat, int32_t lon) {
    return ToMercator(kClarke1880, kOriginLon, 1, lat, lon);
}

GeoPoint TmGridToGeo(int32_t easting, int32_t northing) {
    return FromMercator(kClarke1880, kOriginLon, 1, easting, northing);
}

UtmPoint GeoToUtm(int32_t lat, int32_t lon, const DatumShift* datum) {
    const int zone = WrapLongitude(int64_t{lon} + kHalfTurn) / kUtmZoneWidth + 1;
    const int64_t band = (int64_t{lat} + 80 * kUnitsPerDegree) / (8 * kUnitsPerDegree);
    const GridPoint grid = ToMercator(EllipsoidOf(datum), UtmMeridian(zone), kUtmScale, lat, lon);
    const int32_t northing = TruncateInt(double(grid.northing) + (lat < 0 ? kUtmSouthernFalseNorthing : 0));
    return {grid.easting, northing, zone, kUtmBands[std::clamp<int64_t>(band, 0, kUtmBands.size() - 1)]};
}

GeoPoint UtmToGeo(const UtmPoint& point, const DatumShift* datum) {
    const bool southern = kUtmBands.find(static_cast<char>(point.band & ~0x20)) < kUtmBands.find('N');
    const double northing = double(point.northing) - (southern ? kUtmSouthernFalseNorthing : 0);
    return FromMercator(EllipsoidOf(datum), UtmMeridian(point.zone), kUtmScale, point.easting, northing);
}

UtmPoint GeoToUtmInDatum(int32_t lat, int32_t lon, int code) {
    return GeoToUtm(lat, lon, FindDatumShift(code));
}

GeoPoint UtmInDatumToGeo(const UtmPoint& point, int code) {
    return UtmToGeo(point, FindDatumShift(code));
}
