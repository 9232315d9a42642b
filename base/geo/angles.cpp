// Positions as text and as packed degrees, minutes and seconds, in both directions.
#include "base/geo/angles.h"

#include <cmath>

#include "base/geo/projection.h"
#include "base/scan.h"

namespace {

constexpr int32_t kUnitsPerMinute = 6000;
constexpr int32_t kUnitsPerSecond = 100;

struct Hemisphere {
    int32_t angle;
    char letter;
};

Hemisphere SplitLatitude(int32_t lat) {
    return {TruncateInt(std::fabs(lat)), lat < 0 ? 'S' : 'N'};
}

Hemisphere SplitLongitude(int32_t lon) {
    return lon > kHalfTurn ? Hemisphere{kFullTurn - lon, 'W'} : Hemisphere{lon, 'E'};
}

int32_t WestLongitude(int32_t angle) {
    return WrapLongitude(-int64_t{angle});
}

// Applies a hemisphere letter of either case; `otherwise` is the answer for any other character.
int32_t InHemisphere(int32_t angle, char letter, int32_t otherwise) {
    switch (letter & ~0x20) {
        case 'N':
        case 'E': return angle;
        case 'S': return -angle;
        case 'W': return WestLongitude(angle);
        default: return otherwise;
    }
}

struct TypedAngle {
    int32_t magnitude = kNoCoordinate;
    bool negative = false;
};

TypedAngle ReadTypedAngle(std::string_view text) {
    TypedAngle angle;
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    angle.negative = text.starts_with('-');
    if (angle.negative || text.starts_with('+')) text.remove_prefix(1);

    const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    int32_t whole = 0;
    double fraction = 0;
    if (digits >= 8 || !Scan(text.substr(0, digits), "%ld", whole)) return angle;
    if (text.substr(digits).starts_with('.'))
        Scan(text.substr(digits, text.find_first_not_of("0123456789", digits + 1) - digits), "%lf", fraction);

    // The small addition keeps a value that is exact in decimal, such as 0.29 seconds, from losing a unit in binary.
    const auto units = [fraction](int32_t unitsEach) { return TruncateInt(fraction * unitsEach + 1e-7); };
    if (digits < 4)
        angle.magnitude = whole * kUnitsPerDegree + units(kUnitsPerDegree);
    else if (digits < 6)
        angle.magnitude = DmsIntToAngleUnits(whole * 100) + units(kUnitsPerMinute);
    else
        angle.magnitude = DmsIntToAngleUnits(whole) + units(kUnitsPerSecond);
    return angle;
}

int32_t SecondsToDms(int64_t seconds) {
    return static_cast<int32_t>(seconds / 3600 * 10000 + seconds % 3600 / 60 * 100 + seconds % 60);
}

}  // namespace

std::string FormatAngle(int32_t angle, int style) {
    const int32_t degrees = angle / kUnitsPerDegree;
    const int32_t inDegree = angle % kUnitsPerDegree;
    const int32_t minutes = inDegree / kUnitsPerMinute;
    const int32_t inMinute = inDegree % kUnitsPerMinute;
    switch (style) {
        case kWholeSeconds: return Format("%ld\xB0%02ld'%02ld\"", degrees, minutes, inMinute / kUnitsPerSecond);
        case kDecimalSeconds:
            return Format("%ld\xB0%02ld'%05.2lf\"", degrees, minutes, double(inMinute) / kUnitsPerSecond);
        case kDecimalMinutes: return Format("%ld\xB0%06.3lf'", degrees, double(inDegree) / kUnitsPerMinute);
        case kDecimalDegrees: return Format("%.5lf\xB0", double(angle) / kUnitsPerDegree);
        default: return "";
    }
}

std::string FormatPosition(int32_t lat, int32_t lon, int style) {
    const Hemisphere north = SplitLatitude(lat), east = SplitLongitude(lon);
    return FormatAngle(north.angle, style) + north.letter + ' ' + FormatAngle(east.angle, style) + east.letter;
}

int32_t ParseLatitudeText(std::string_view text) {
    const TypedAngle angle = ReadTypedAngle(text);
    return angle.negative && angle.magnitude != kNoCoordinate ? -angle.magnitude : angle.magnitude;
}

int32_t ParseLongitudeText(std::string_view text) {
    const TypedAngle angle = ReadTypedAngle(text);
    if (angle.magnitude == kNoCoordinate) return kNoCoordinate;
    return WrapLongitude(angle.negative ? -angle.magnitude : angle.magnitude);
}

int32_t ParseCoordinateWithHemisphere(std::string_view text) {
    const TypedAngle angle = ReadTypedAngle(text);
    if (angle.negative || angle.magnitude == kNoCoordinate) return kNoCoordinate;
    return InHemisphere(angle.magnitude, text.back(), kNoCoordinate);
}

int32_t ParseNmeaCoordinate(std::string_view text) {
    int32_t whole = 0;
    double fraction = 0;
    char letter = 0;
    if (text.find('.') == text.npos || Scan(text, "%ld%lf,%c", whole, fraction, letter) != 3) return kNoCoordinate;
    const double angle =
        std::trunc((whole % 100 + fraction) * kUnitsPerMinute + 0.5) + double(whole / 100) * kUnitsPerDegree;
    if (std::fabs(angle) > INT32_MAX) return kNoCoordinate;
    return InHemisphere(TruncateInt(angle), letter, TruncateInt(angle));
}

std::string FormatNmeaAngle(int32_t angle, bool isLongitude) {
    const double minutes = double(angle % kUnitsPerDegree) / kUnitsPerMinute;
    return Format("%0*ld%06.3lf", isLongitude ? 3 : 2, angle / kUnitsPerDegree, minutes);
}

std::string FormatNmeaPosition(int32_t lat, int32_t lon) {
    const Hemisphere north = SplitLatitude(lat), east = SplitLongitude(lon);
    return Format("%s,%c,%s,%c", FormatNmeaAngle(north.angle, false), north.letter, FormatNmeaAngle(east.angle, true),
                  east.letter);
}

std::string FormatNmeaStatusPosition(int32_t lat, int32_t lon) {
    return "A," + FormatNmeaPosition(lat, lon);
}

int32_t AngleUnitsToDmsInt(int32_t angle) {
    return SecondsToDms((int64_t{angle} + kUnitsPerSecond / 2) / kUnitsPerSecond);
}

int32_t DmsIntToAngleUnits(int32_t dms) {
    return TruncateInt(double(dms / 10000 * 3600 + dms / 100 % 100 * 60 + dms % 100) * kUnitsPerSecond);
}

double AngleUnitsToDms(int32_t angle) {
    return SecondsToDms(angle / kUnitsPerSecond) + angle % kUnitsPerSecond * 0.01;
}

int32_t DmsToAngleUnits(double dms) {
    const double degrees = std::trunc(dms / 10000);
    const double minutes = std::trunc((dms - degrees * 10000) / 100);
    const double seconds = dms - degrees * 10000 - minutes * 100;
    return TruncateInt((degrees * 60 + minutes) * kUnitsPerMinute + std::trunc(seconds * kUnitsPerSecond + 0.5));
}

double LatitudeToDms(int32_t lat) {
    return AngleUnitsToDms(lat);
}

double LongitudeToDms(int32_t lon) {
    return AngleUnitsToDms(lon > kHalfTurn ? lon - kFullTurn : lon);
}

int32_t DmsToLatitude(double dms) {
    return dms < 0 ? -DmsToAngleUnits(-dms) : DmsToAngleUnits(dms);
}

int32_t DmsToLongitude(double dms) {
    return dms < 0 ? WestLongitude(DmsToAngleUnits(-dms)) : DmsToAngleUnits(dms);
}

uint8_t XorChecksum(std::string_view bytes) {
    uint8_t sum = 0;
    for (char byte : bytes) sum ^= static_cast<uint8_t>(byte);
    return sum;
}
