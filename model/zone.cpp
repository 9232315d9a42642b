// The offset of this computer, and when it was last taken.
#include "model/zone.h"

#include <ctime>

#include "model/formats.h"
#include "model/options.h"
#include "platform/clock.h"

namespace {

int64_t gTakenAt = 0;
int32_t gTakenOffset = 0;

int32_t ComputerOffsetAt(int64_t time) {
    const std::time_t seconds = time;
    std::tm local{};
    localtime_r(&seconds, &local);
    return int32_t(local.tm_gmtoff);
}

// Not when he has set an offset of his own, nor from the computer's move to another zone until that is taken.
bool FollowsComputer() {
    return gTimeZoneOffset == gTakenOffset && ComputerOffsetAt(gTakenAt) == gTakenOffset;
}

}  // namespace

void TakeComputerZone() {
    gTakenAt = CurrentUnixTime();
    gTimeZoneOffset = gTakenOffset = LocalZoneOffset();
}

bool HasComputerZoneChanged() {
    return LocalZoneOffset() != gTakenOffset;
}

int32_t ZoneOffsetAt(int64_t time) {
    return FollowsComputer() ? ComputerOffsetAt(time) : gTimeZoneOffset;
}

int64_t ToLocalClock(int64_t universal) {
    return universal + ZoneOffsetAt(universal);
}

int64_t FromLocalClock(int64_t local, bool isEnd) {
    const int64_t asBefore = local - ZoneOffsetAt(local - kSecondsPerDay);
    const int64_t asAfter = local - ZoneOffsetAt(local + kSecondsPerDay);
    return ToLocalClock(asAfter) == local && (isEnd || ToLocalClock(asBefore) != local) ? asAfter : asBefore;
}
