// The fields that many lines share.
#include "integration/clients/fields.h"

#include <algorithm>
#include <ctime>

#include "base/geo/angles.h"
#include "model/report_time.h"
#include "model/track_tables.h"
#include "platform/clock.h"

namespace {

std::string TimeDigits(std::time_t seconds, bool dayFirst) {
    const std::tm time = ClockParts(seconds);
    const int month = time.tm_mon + 1;
    return Format("%02d%02d%02d%02d%02d%02d", dayFirst ? time.tm_mday : month, dayFirst ? month : time.tm_mday,
                  time.tm_year % 100, time.tm_hour, time.tm_min, time.tm_sec);
}

}  // namespace

std::string AsDbLine(std::string text) {
    std::ranges::replace_if(
        text, [](char byte) { return byte == '\r' || byte == '\n' || byte == '\0'; }, ' ');
    return text += "\r\n";
}

std::string DbPosition(int32_t latitude, int32_t longitude) {
    return Format("%010.2lf,%011.2lf", LatitudeToDms(latitude), LongitudeToDms(longitude));
}

GeoPoint PointOfDms(double latitude, double longitude) {
    constexpr double kPole = 900000, kOneTurn = 3600000;
    return {DmsToLatitude(std::clamp(latitude, -kPole, kPole)),
            WrapLongitude(DmsToLongitude(std::clamp(longitude, -kOneTurn, kOneTurn)))};
}

uint32_t CalendarTime::Seconds(int32_t zoneOffset) const {
    std::tm time{.tm_sec = second,
                 .tm_min = minute,
                 .tm_hour = hour,
                 .tm_mday = day,
                 .tm_mon = month - 1,
                 .tm_year = year < 80 ? year + 100 : year};
    return std::clamp<int64_t>(timegm(&time) - zoneOffset, 0, UINT32_MAX);
}

std::string DbTime(uint32_t time) {
    return TimeDigits(IsReportTime(time) ? time : CurrentUnixTime(), false);
}

std::string DbLocalClock(bool dayFirst) {
    return TimeDigits(std::time_t(CurrentUnixTime()) + LocalZoneOffset(), dayFirst);
}

int FindTrackByExactName(std::string_view name, TrackKinds kinds) {
    const auto nameOf = [](int track) { return std::string_view(gTracks[track].name); };
    const auto rank = [](int track) { return std::pair(gTracks[track].kind == kHistoryTrack, track); };
    const auto namesakes = std::ranges::equal_range(gTrackNameIndex, name, {}, nameOf);
    if (namesakes.empty()) return -1;
    const int first = std::ranges::min(namesakes, {}, rank);
    return kinds == TrackKinds::Live && gTracks[first].kind == kHistoryTrack ? -1 : first;
}

GeoPoint MiddleOf(GeoPoint a, GeoPoint b) {
    return {(a.lat + b.lat) / 2, WrapLongitude(a.lon + LongitudeDifference(a.lon, b.lon) / 2)};
}
