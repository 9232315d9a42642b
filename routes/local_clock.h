// Fixes and the clock count universal time. Schedules and route selections count local clock seconds: see model/zone.h.
#pragma once

#include <cstdint>
#include <ctime>
#include <string>

#include "model/options.h"
#include "model/zone.h"

int64_t LocalClockNow();

int SecondOfDay(int64_t local);

// A schedule's day ends at 04:00. Its date is that of the midnight before its morning, and the times of day before
// 04:00 lie in the night that follows.
inline constexpr int kScheduleDayBegins = 4 * 3600;
int64_t ScheduleDay();  // that midnight
int64_t ScheduledAt(int secondOfDay);

std::string HourAndMinute(int64_t local);                                   // "07:05"
std::string ClockText(int64_t local);                                       // "07:05:00"
std::string MinuteStamp(int64_t local);                                     // "202412310705"
std::string TimeOfDayText(int64_t local);                                   // as FormatTimeOfDay
std::string DateText(int64_t local, bool monthFirst = gDateOrderAmerican);  // as FormatDate
std::string DateAndTimeText(int64_t local);                                 // both, three blanks apart

// For work that is offered on every tick but done only so often.
class Interval {
public:
    constexpr explicit Interval(uint32_t seconds) : seconds_(seconds) {}

    // True starts the next interval. A clock that was set back does not hold the work up.
    bool Elapsed();
    void Expire() { last_ = 0; }

private:
    uint32_t seconds_;
    uint32_t last_ = 0;
};
