// The offset of this computer, and when it was last taken.
#include "model/zone.h"

#include "model/options.h"
#include "platform/clock.h"

namespace {

int32_t gTakenOffset = 0;

}  // namespace

void TakeComputerZone() {
    gTimeZoneOffset = gTakenOffset = LocalZoneOffset();
}

bool FollowComputerZone() {
    if (ZoneChangeAhead() == 0) return false;
    TakeComputerZone();
    return true;
}

int32_t ZoneChangeAhead() {
    return LocalZoneOffset() - gTakenOffset;
}
