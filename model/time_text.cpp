// Dates and times of day as text.
#include <algorithm>

#include "base/scan.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/zone.h"
#include "platform/clock.h"

namespace {

std::time_t ShownSeconds(uint32_t time) {
    return std::max<int64_t>(ToLocalClock(time) + gSecondTimeOffset, 0);
}

std::string RewriteTime(std::string_view text, const char* from, const char* to) {
    int hour = 0, minute = 0, second = 0;
    Scan(text, from, hour, minute, second);
    return Format(to, hour, minute, second);
}

}  // namespace

std::tm ShownTime(uint32_t time) {
    return ClockParts(ShownSeconds(time));
}

std::string FormatDate(uint32_t time) {
    const std::time_t shown = ShownSeconds(time);
    const std::tm date = ClockParts(shown);
    const int year = shown == 0 ? 0 : date.tm_year % 100;
    const int month = date.tm_mon + 1;
    return Format("%02d/%02d/%02d", gDateOrderAmerican ? month : date.tm_mday,
                  gDateOrderAmerican ? date.tm_mday : month, year);
}

std::string FormatTimeOfDay(const std::tm& clock) {
    const bool twelveHours = gTimeDisplayFlags & kTwelveHourClock;
    const int hour = twelveHours && clock.tm_hour > 12 ? clock.tm_hour - 12 : clock.tm_hour;
    std::string text = Format("%d:%02d:%02d ", hour, clock.tm_min, clock.tm_sec);
    if (twelveHours) text += clock.tm_hour >= 12 ? "pm " : "am ";
    return text;
}

// In reports the suffix is a column of its own. It stays where the time is one of summer, and so do those behind it.
std::string FormatTimeOfDay(uint32_t time, bool zoneSuffix) {
    const std::string text = FormatTimeOfDay(ShownTime(time));
    if (!zoneSuffix || gTimeZoneOffset != 0) return text;
    return text + (ZoneOffsetAt(time) == 0 ? ";GMT" : ";");
}

std::string EventTimeText(uint32_t time) {
    return FormatDate(time) + "   " + FormatTimeOfDay(time);
}

std::string LogTimeStamp() {
    const std::tm now = ClockParts(int64_t{CurrentUnixTime()} + LocalZoneOffset());
    return Format("%02d-%02d-%02d %02d:%02d:%02d", now.tm_mday, now.tm_mon + 1, now.tm_year % 100, now.tm_hour,
                  now.tm_min, now.tm_sec);
}

std::string FormatDateTime(int a, int b, int year, int hour, int minute, int seconds) {
    constexpr char kForm[] = "%02d/%02d/%02d %02d:%02d:%02d";
    return gDateOrderAmerican ? Format(kForm, a, b, year % 100, hour, minute, seconds)
                              : Format(kForm, year % 100, a, b, hour, minute, seconds);
}

std::string FormatTimeString(std::string_view digits) {
    std::string time;
    for (size_t i = 0; i < digits.size() && i < 6; ++i) {
        if (i == 2 || i == 4) time += ':';
        time += digits[i];
    }
    return time;
}

std::string StripTimeColons(std::string_view time) {
    std::string digits;
    for (size_t i = 0; i < time.size() && i < 8; ++i) {
        if (i % 3 != 2) digits += time[i];
    }
    return digits;
}

std::string ReformatTimeDigits(std::string_view digits) {
    return RewriteTime(digits, "%2hd%2hd%2hd", "%02d:%02d:%02d");
}

std::string PackTimeDigits(std::string_view time) {
    return RewriteTime(time, "%2hd%*c%2hd%*c%2hd", "%02d%02d%02d");
}
