// What the lines to the database clients are made of.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/geo/projection.h"
#include "base/scan.h"

constexpr double kMetresPerSecondPerKmh = 1 / kKmhPerMetrePerSecond;

// Ends the text with CR LF. Line ends and zero bytes inside it become blanks, so that no name or text from outside
// can forge a line of its own.
std::string AsDbLine(std::string text);

template <class... Arguments>
std::string DbLine(std::string_view format, const Arguments&... arguments) {
    return AsDbLine(Format(format, arguments...));
}

// Two fields, "DDMMSS.ss,DDDMMSS.ss", each with a zero or a minus sign in front.
std::string DbPosition(int32_t latitude, int32_t longitude);

// And back, brought onto the globe whatever the numbers are.
GeoPoint PointOfDms(double latitude, double longitude);

// A date and time as a request spells it out. Years below 80 count from 2000, the others from 1900.
struct CalendarTime {
    int month = 0, day = 0, year = 0, hour = 0, minute = 0, second = 0;

    // Since 1970, when its zone is so many seconds ahead of universal time; held within the signed 32 bits.
    uint32_t Seconds(int32_t zoneOffset = 0) const;
};

// "MMDDYYhhmmss" of the time as it is stored. The clock stands in for one that is negative as a signed number.
std::string DbTime(uint32_t time);

// "DDMMYYhhmmss" of this computer's clock: the day first, unless the month is asked for.
std::string DbLocalClock(bool dayFirst = true);

// The track of exactly this name; -1 for none. Live tracks are all but the histories, which come last in any case: a
// replay that the operator watches must not take the place of the vehicle.
enum class TrackKinds { All, Live };
int FindTrackByExactName(std::string_view name, TrackKinds kinds);

// Half way between two points, the short way round.
GeoPoint MiddleOf(GeoPoint a, GeoPoint b);
