// The fields that many lines share.
#include "integration/clients/fields.h"

#include <algorithm>
#include <ctime>

#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"

namespace {

std::string TimeDigits(std::time_t seconds, bool dayFirst) {
    std::tm time{};
    gmtime_r(&seconds, &time);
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

std::string DbTime(uint32_t time) {
    return TimeDigits(time <= INT32_MAX ? time : CurrentUnixTime() - gTimeZoneOffset - gSecondTimeOffset, false);
}

std::string DbLocalClock() {
    return TimeDigits(std::time_t(CurrentUnixTime()) + LocalZoneOffset(), true);
}

int FindTrackForClient(std::string_view name, TrackKinds kinds) {
    const auto nameOf = [](int track) { return std::string_view(gTracks[track].name); };
    int first = -1;
    for (const int track : std::ranges::equal_range(gTrackNameIndex, name, {}, nameOf)) {
        if (kinds == TrackKinds::Live && gTracks[track].kind == kHistoryTrack) continue;
        if (first < 0 || track < first) first = track;
    }
    return first;
}
