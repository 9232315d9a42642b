// Angles and positions as people type them and as units and clients write them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The ways to write a position.
enum CoordinateStyle : uint8_t { kWholeSeconds, kDecimalSeconds, kDecimalMinutes, kDecimalDegrees, kGridMetres };

// Both angles, each with its hemisphere letter; not for kGridMetres.
std::string FormatPosition(int32_t lat, int32_t lon, int style);

// An angle that is not negative, without a hemisphere letter; empty for kGridMetres.
std::string FormatAngle(int32_t angle, int style);

// What the parsers return for a text they cannot read.
inline constexpr int32_t kNoCoordinate = -1;

// By the digits before the point: up to 3 degrees, 4 or 5 DDMM.mm, 6 or 7 DDMMSS.ss. South and west are a minus
// sign for the first two, a closing letter for the third.
int32_t ParseLatitudeText(std::string_view text);
int32_t ParseLongitudeText(std::string_view text);
int32_t ParseCoordinateWithHemisphere(std::string_view text);

int32_t ParseNmeaCoordinate(std::string_view text);              // "3204.254,N"
std::string FormatNmeaAngle(int32_t angle, bool isLongitude);    // "3204.254", "03446.500"
std::string FormatNmeaPosition(int32_t lat, int32_t lon);        // "3204.254,N,03446.500,E"
std::string FormatNmeaStatusPosition(int32_t lat, int32_t lon);  // the same after "A,"

// Degrees x 10,000 + minutes x 100 + seconds: to the nearest second, or with hundredths.
int32_t AngleUnitsToDmsInt(int32_t angle);
int32_t DmsIntToAngleUnits(int32_t dms);
double AngleUnitsToDms(int32_t angle);
int32_t DmsToAngleUnits(double dms);

// The same with a minus sign for south and west.
double LatitudeToDms(int32_t lat);
double LongitudeToDms(int32_t lon);
int32_t DmsToLatitude(double dms);
int32_t DmsToLongitude(double dms);

uint8_t XorChecksum(std::string_view bytes);
