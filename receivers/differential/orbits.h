// Where the GPS satellites are, and places on the earth in the same frame. Metres, seconds and radians.
#pragma once

#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>

#include "base/geo/projection.h"

constexpr double kSpeedOfLight = 299'792'458;
constexpr double kSignalTravelSeconds = 0.075;

// Earth-centred and earth-fixed, on WGS-84.
struct Ecef {
    double x = 0, y = 0, z = 0;
};

inline double Distance(const Ecef& a, const Ecef& b) {
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

// A point on the ellipsoid, and the one below or above a point in space.
Ecef GeodeticToEcef(int32_t latitude, int32_t longitude);
GeoPoint EcefToGeodetic(const Ecef& point);

// The orbit and clock of a satellite, in the order of TSIP report 58 and of the ".eph" files.
struct Ephemeris {
    uint8_t satellite = 0;  // 0: none
    float collectedAt = 0;  // time of week
    uint16_t week = 0;
    uint8_t codeOnL2 = 0, l2DataFlag = 0, accuracyIndex = 0, health = 0;
    uint16_t clockIssue = 0;
    float groupDelay = 0, clockTime = 0, af2 = 0, af1 = 0, af0 = 0, accuracy = 0;
    uint8_t issue = 0, fitInterval = 0;
    float crs = 0, deltaN = 0;
    double m0 = 0;
    float cuc = 0;
    double eccentricity = 0;
    float cus = 0;
    double sqrtA = 0;
    float referenceTime = 0, cic = 0;
    double omega0 = 0;
    float cis = 0;
    double i0 = 0;
    float crc = 0;
    double perigee = 0;
    float omegaDot = 0, iDot = 0;
    double axis = 0, meanMotion = 0, minorToMajor = 0, node = 0, nodeRate = 0;  // derived from the others
};
constexpr size_t kEphemerisSize = 167;

enum class ByteOrder { Little, Big };
Ephemeris ReadEphemeris(std::string_view bytes, ByteOrder order = ByteOrder::Little);
std::string EphemerisBytes(Ephemeris ephemeris, ByteOrder order = ByteOrder::Little);
// Fills the last five fields.
void DeriveOrbitTerms(Ephemeris& ephemeris);

// Tables are indexed by the number of the satellite.
constexpr int kSatelliteCount = 32;
template <class Entry>
using BySatellite = std::array<Entry, kSatelliteCount + 1>;
constexpr bool IsSatellite(int number) {
    return number >= 1 && number <= kSatelliteCount;
}

struct SatelliteState {
    Ecef position;
    double clockCorrection = 0;
};
// Nothing for an empty ephemeris, or one that describes no orbit.
std::optional<SatelliteState> SatellitePosition(const Ephemeris& ephemeris, double timeOfWeek);
