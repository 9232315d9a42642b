// From the date and time of day that a device reports to seconds since 1970.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

// Seconds since midnight; nothing for a time that no clock shows.
inline std::optional<int32_t> SecondOfDay(int hour, int minute, int second) {
    if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59) return {};
    return (hour * 60 + minute) * 60 + second;
}

// Years of two digits lie between 1980 and 2079. Nothing for a date that does not exist or that 31 bits cannot hold.
inline std::optional<uint32_t> UniversalTime(int year, int month, int day, int hour, int minute, int second) {
    if (year >= 0 && year < 100) year += year >= 80 ? 1900 : 2000;
    const auto time = SecondOfDay(hour, minute, second);
    if (!time || year < 1970 || year > 2037 || month < 1 || month > 12 || day < 1 || day > 31) return {};
    const auto date = std::chrono::year(year) / month / day;
    if (!date.ok()) return {};
    return uint32_t(std::chrono::seconds(std::chrono::sys_days(date).time_since_epoch()).count() + *time);
}
