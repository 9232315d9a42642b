// Local clock seconds, and their texts.
#include "routes/local_clock.h"

#include <ctime>

#include "base/scan.h"
#include "model/formats.h"
#include "model/options.h"
#include "platform/clock.h"

int64_t LocalClockNow() {
    return int64_t{CurrentUnixTime()} + gTimeZoneOffset;
}

int SecondOfDay(int64_t local) {
    return int((local % kSecondsPerDay + kSecondsPerDay) % kSecondsPerDay);
}

int64_t ScheduleDay() {
    const int64_t now = LocalClockNow() - kScheduleDayBegins;
    return now - SecondOfDay(now);
}

int64_t ScheduledAt(int secondOfDay) {
    return ScheduleDay() + secondOfDay + (secondOfDay < kScheduleDayBegins ? kSecondsPerDay : 0);
}

std::string HourAndMinute(int64_t local) {
    const int minute = SecondOfDay(local) / 60;
    return Format("%02d:%02d", minute / 60, minute % 60);
}

std::string ClockText(int64_t local) {
    return HourAndMinute(local) + Format(":%02d", SecondOfDay(local) % 60);
}

std::string MinuteStamp(int64_t local) {
    const std::tm at = ClockParts(local);
    return Format("%04d%02d%02d%02d%02d", at.tm_year + 1900, at.tm_mon + 1, at.tm_mday, at.tm_hour, at.tm_min);
}

std::string TimeOfDayText(int64_t local) {
    return FormatTimeOfDay(ClockParts(local));
}

std::string DateText(int64_t local, bool monthFirst) {
    const std::tm date = ClockParts(local);
    const int month = date.tm_mon + 1;
    return Format("%02d/%02d/%02d", monthFirst ? month : date.tm_mday, monthFirst ? date.tm_mday : month,
                  date.tm_year % 100);
}

std::string DateAndTimeText(int64_t local) {
    return DateText(local) + "   " + TimeOfDayText(local);
}

bool Interval::Elapsed() {
    const uint32_t now = CurrentUnixTime();
    if (now - last_ < seconds_) return false;
    last_ = now;
    return true;
}
