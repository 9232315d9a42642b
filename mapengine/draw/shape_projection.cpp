// Reads ".prj" files and turns grid coordinates into positions, by the usual formulas for the ellipsoid.
#include "mapengine/draw/shape_projection.h"

#include <cmath>
#include <numbers>

#include "base/geo/datum.h"
#include "base/scan.h"
#include "platform/file.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kEquatorRadius = 6378137, kFlattening = 0.0033528106647474805;
constexpr double kLatitudeTolerance = 1e-8;
constexpr int kMostRounds = 50;
const double kEccentricity = std::sqrt(2 * kFlattening - kFlattening * kFlattening);

double Radians(double degrees) {
    return degrees * kPi / 180;
}

double EllipsoidFactor(double latitude) {
    const double sine = kEccentricity * std::sin(latitude);
    return std::pow((1 - sine) / (1 + sine), kEccentricity / 2);
}

double ConeM(double latitude) {
    return std::cos(latitude) / std::sqrt(1 - std::pow(kEccentricity * std::sin(latitude), 2));
}

double ConeT(double latitude) {
    return std::tan(kPi / 4 - latitude / 2) / EllipsoidFactor(latitude);
}

// NaN when the rounds do not settle.
double LatitudeOfT(double t) {
    double latitude = kPi / 2 - 2 * std::atan(t);
    for (int round = 0; round < kMostRounds; ++round) {
        const double next = kPi / 2 - 2 * std::atan(t * EllipsoidFactor(latitude));
        if (std::abs(next - latitude) <= kLatitudeTolerance) return next;
        latitude = next;
    }
    return NAN;
}

// Empty when the mark is not there.
std::string_view After(std::string_view text, std::string_view mark) {
    const size_t at = text.find(mark);
    return at == text.npos ? "" : text.substr(at + mark.size());
}

bool ReadGrid(std::string_view text, ShapeProjection& grid) {
    const std::pair<std::string, double*> parameters[] = {
        {"Central_Meridian", &grid.centralMeridian}, {"Latitude_Of_Origin", &grid.originLatitude},
        {"Standard_Parallel_1", &grid.parallel1},    {"Standard_Parallel_2", &grid.parallel2},
        {"False_Easting", &grid.falseEasting},       {"False_Northing", &grid.falseNorthing}};
    if (!text.starts_with("\"Lambert_Conformal_Conic\"")) return false;
    for (const auto& [name, value] : parameters)
        if (Scan(After(text, ",PARAMETER[\"" + name + "\","), "%lf", *value) != 1) return false;
    if (Scan(After(After(text, ",UNIT[\""), "\","), "%lf", grid.metresPerUnit) != 1) return false;
    grid.falseEasting *= grid.metresPerUnit;
    grid.falseNorthing *= grid.metresPerUnit;
    return true;
}

}  // namespace

std::optional<ShapeProjection> ReadPrjFile(const std::string& path) {
    const std::string text = ReadWholeFile(path).value_or("");
    ShapeProjection projection{.conic = text.starts_with("PROJCS[")};
    if (projection.conic ? !ReadGrid(After(text, ",PROJECTION["), projection) : !text.starts_with("GEOGCS["))
        return std::nullopt;
    const std::string_view datum = After(text, ",DATUM[");
    if (datum.starts_with("\"D_North_American_1983\"")) {
        projection.datum = kNorthAmericanDatum;
    } else if (!datum.starts_with("\"D_WGS_1984\"")) {
        return std::nullopt;
    }
    SetupLambertProjection(projection);
    return projection;
}

void SetupLambertProjection(ShapeProjection& projection) {
    if (!projection.conic) return;
    const double first = Radians(projection.parallel1), second = Radians(projection.parallel2);
    projection.n = first == second ? std::sin(first)
                                   : std::log(ConeM(first) / ConeM(second)) / std::log(ConeT(first) / ConeT(second));
    projection.scale = kEquatorRadius * ConeM(first) / (projection.n * std::pow(ConeT(first), projection.n));
    projection.originRadius = projection.scale * std::pow(ConeT(Radians(projection.originLatitude)), projection.n);
}

std::optional<GeoPoint> ProjectToGeo(const ShapeProjection& projection, double x, double y) {
    double lat = std::floor(y * kUnitsPerDegree + 0.5), lon = std::floor(x * kUnitsPerDegree + 0.5);
    if (projection.conic) {
        const double east = projection.metresPerUnit * x - projection.falseEasting;
        const double toApex = projection.originRadius - (projection.metresPerUnit * y - projection.falseNorthing);
        const double radius = std::copysign(std::hypot(east, toApex), projection.n);
        lat = LatitudeOfT(std::pow(radius / projection.scale, 1 / projection.n)) / kRadiansPerUnit;
        lon = (std::atan(east / toApex) / projection.n + Radians(projection.centralMeridian)) / kRadiansPerUnit;
    }
    if (!(std::abs(lat) <= kHalfTurn / 2 && std::abs(lon) <= kFullTurn)) return std::nullopt;
    const GeoPoint point{TruncateInt(lat), WrapLongitude(TruncateInt(lon))};
    return projection.datum == kWgs84Datum ? point
                                           : ApplyDatumShift(point.lat, point.lon, FindDatumShift(projection.datum));
}
