// The user algorithm of IS-GPS-200, and the ellipsoid.
#include "receivers/differential/orbits.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "receivers/tsip.h"

namespace {

constexpr double kMajorAxis = 6'378'137.0, kMinorAxis = 6'356'752.314245179;
constexpr double kEccentricitySquared = 0.0066943799901413165;
constexpr double kEarthRotation = 7.2921151467e-5;
constexpr double kEarthGravity = 3.986005e14;
constexpr double kRelativisticTerm = -4.442807633e-10;

template <class Visit>
void ForEachField(Ephemeris& e, Visit visit) {
    [&](auto&... fields) {
        (visit(reinterpret_cast<char*>(&fields), sizeof fields), ...);
    }(e.satellite, e.collectedAt, e.week, e.codeOnL2, e.l2DataFlag, e.accuracyIndex, e.health, e.clockIssue,
      e.groupDelay, e.clockTime, e.af2, e.af1, e.af0, e.accuracy, e.issue, e.fitInterval, e.crs, e.deltaN, e.m0, e.cuc,
      e.eccentricity, e.cus, e.sqrtA, e.referenceTime, e.cic, e.omega0, e.cis, e.i0, e.crc, e.perigee, e.omegaDot,
      e.iDot, e.axis, e.meanMotion, e.minorToMajor, e.node, e.nodeRate);
}

// The week may have ended between the two.
double SecondsSince(double reference, double timeOfWeek) {
    return std::remainder(timeOfWeek - reference, kSecondsPerWeek);
}

// Kepler's equation, by the secant method.
double EccentricAnomaly(double meanAnomaly, double eccentricity) {
    constexpr int kMostSteps = 16;
    const auto error = [&](double anomaly) { return anomaly - eccentricity * std::sin(anomaly) - meanAnomaly; };
    double before = meanAnomaly, anomaly = meanAnomaly + eccentricity * std::sin(meanAnomaly);
    for (int step = 0; step < kMostSteps && std::fabs(anomaly - before) >= 1e-15; ++step) {
        const double rise = error(anomaly) - error(before);
        if (rise == 0) break;
        const double next = anomaly - error(anomaly) * (anomaly - before) / rise;
        before = std::exchange(anomaly, next);
    }
    return anomaly;
}

}  // namespace

Ecef GeodeticToEcef(int32_t latitude, int32_t longitude) {
    const double phi = latitude * kRadiansPerUnit, lambda = longitude * kRadiansPerUnit;
    const double normal = kMajorAxis / std::sqrt(1 - kEccentricitySquared * std::pow(std::sin(phi), 2));
    return {normal * std::cos(phi) * std::cos(lambda), normal * std::cos(phi) * std::sin(lambda),
            normal * (1 - kEccentricitySquared) * std::sin(phi)};
}

// Bowring's formula.
GeoPoint EcefToGeodetic(const Ecef& point) {
    if (point.x == 0 && point.y == 0) return {point.z >= 0 ? kPoleLatitude : -kPoleLatitude, 0};
    const double fromAxis = std::hypot(point.x, point.y);
    const double theta = std::atan2(point.z * kMajorAxis, fromAxis * kMinorAxis);
    const double phi = std::atan2(point.z + 42'841.31151331357 * std::pow(std::sin(theta), 3),
                                  fromAxis - 42'697.67270717997 * std::pow(std::cos(theta), 3));
    return {NearestInt(phi / kRadiansPerUnit),
            WrapLongitude(NearestInt(std::atan2(point.y, point.x) / kRadiansPerUnit))};
}

Ephemeris ReadEphemeris(std::string_view bytes, ByteOrder order) {
    Ephemeris ephemeris;
    if (bytes.size() < kEphemerisSize) return ephemeris;
    ForEachField(ephemeris, [&](char* field, size_t size) {
        bytes.remove_prefix(bytes.copy(field, size));
        if (order == ByteOrder::Big) std::reverse(field, field + size);
    });
    return ephemeris;
}

std::string EphemerisBytes(Ephemeris ephemeris, ByteOrder order) {
    std::string bytes;
    ForEachField(ephemeris, [&](char* field, size_t size) {
        if (order == ByteOrder::Big) std::reverse(field, field + size);
        bytes.append(field, size);
    });
    return bytes;
}

void DeriveOrbitTerms(Ephemeris& e) {
    e.axis = e.sqrtA * e.sqrtA;
    e.meanMotion = std::sqrt(kEarthGravity / std::pow(e.axis, 3)) + e.deltaN;
    e.minorToMajor = std::sqrt(1 - e.eccentricity * e.eccentricity);
    e.node = e.omega0 - kEarthRotation * e.referenceTime;
    e.nodeRate = e.omegaDot - kEarthRotation;
}

std::optional<SatelliteState> SatellitePosition(const Ephemeris& ephemeris, double timeOfWeek) {
    if (!IsSatellite(ephemeris.satellite)) return {};
    Ephemeris e = ephemeris;
    DeriveOrbitTerms(e);
    const double age = SecondsSince(e.referenceTime, timeOfWeek);
    const double anomaly = EccentricAnomaly(e.m0 + e.meanMotion * age, e.eccentricity);
    const double plain = std::atan2(e.minorToMajor * std::sin(anomaly), std::cos(anomaly) - e.eccentricity) + e.perigee;
    const double sine = std::sin(2 * plain), cosine = std::cos(2 * plain);

    const double argument = plain + e.cus * sine + e.cuc * cosine;
    const double radius = e.axis * (1 - e.eccentricity * std::cos(anomaly)) + e.crs * sine + e.crc * cosine;
    const double inclination = e.i0 + e.iDot * age + e.cis * sine + e.cic * cosine;
    const double node = e.node + e.nodeRate * age;
    const double along = radius * std::cos(argument), across = radius * std::sin(argument);
    const Ecef position{along * std::cos(node) - across * std::cos(inclination) * std::sin(node),
                        along * std::sin(node) + across * std::cos(inclination) * std::cos(node),
                        across * std::sin(inclination)};

    const double clockAge = SecondsSince(e.clockTime, timeOfWeek);
    const double clock = e.af0 + (e.af1 + e.af2 * clockAge) * clockAge +
                         kRelativisticTerm * e.eccentricity * e.sqrtA * std::sin(anomaly);
    if (!std::isfinite(position.x + position.y + position.z + clock)) return {};
    return SatelliteState{position, clock};
}
