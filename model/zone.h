// How the operator's clock (gTimeZoneOffset) follows that of this computer.
#pragma once

#include <cstdint>

void TakeComputerZone();

// Only when the computer's offset is another than when it was last taken, for the operator may have set his own. True
// then.
bool FollowComputerZone();

// The operator's offset at that time, which may lie behind a change to or from summer time.
int32_t ZoneOffsetAt(int64_t time);
