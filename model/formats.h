// Times, dates, speeds and positions as the operator has chosen to see them, and as units and clients write them.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

inline constexpr int32_t kSecondsPerHour = 3600;
inline constexpr int32_t kSecondsPerDay = 86400;

// A stored (universal) time as the operator's calendar and clock show it.
std::tm ShownTime(uint32_t time);

// "31/12/24", or "12/31/24" with gDateOrderAmerican.
std::string FormatDate(uint32_t time);

// "9:05:00 " or "9:05:00 am ", with the blank at the end. The suffix is ";GMT", or ";" for a time of summer, and only
// while the zone offset is 0.
std::string FormatTimeOfDay(uint32_t time, bool zoneSuffix = false);
std::string FormatTimeOfDay(const std::tm& clock);
// Both: "31/12/24   9:05:00 "
std::string EventTimeText(uint32_t time);

// "31-12-24 23:59:59" by this computer's clock, for the log files.
std::string LogTimeStamp();

// "a/b/yy hh:mm:ss" when the month comes first, else "yy/a/b hh:mm:ss".
std::string FormatDateTime(int a, int b, int year, int hour, int minute, int seconds);

std::string FormatTimeString(std::string_view digits);    // "093000" to "09:30:00", whatever the characters are
std::string StripTimeColons(std::string_view time);       // and back
std::string ReformatTimeDigits(std::string_view digits);  // "093000" to "09:30:00", read as three numbers
std::string PackTimeDigits(std::string_view time);        // "9:30:00" to "093000"

inline constexpr double kMilesPerKilometre = 0.625;
inline constexpr char kHebrewKilometresPerHour[] = "\xF7\xEE''\xF9";

// The speed of a track with its unit, or a star for one too high to be true; the second is that of its replay. Empty
// when there is no such track.
std::string FormatSpeed(int track);
std::string FormatSecondSpeed(int track);

// A position in the style and datum of gCoordinateFormat.
std::string FormatCoordinates(int32_t lat, int32_t lon);

// The time to tell the operator: a unit without a clock reports 0.
uint32_t TimeOrNow(uint32_t reported);
