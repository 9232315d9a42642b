// The offset of this computer, and when it was last taken.
#include "model/zone.h"

#include <ctime>

#include "model/options.h"
#include "platform/clock.h"

namespace {

int32_t gTakenOffset = 0;

}  // namespace

void TakeComputerZone() {
    gTimeZoneOffset = gTakenOffset = LocalZoneOffset();
}

bool HasComputerZoneChanged() {
    return LocalZoneOffset() != gTakenOffset;
}

int32_t ZoneOffsetAt(int64_t time) {
    const std::time_t seconds = time;
    std::tm local{};
    localtime_r(&seconds, &local);
    return gTimeZoneOffset + int32_t(local.tm_gmtoff) - gTakenOffset;
}
