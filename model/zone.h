// How the operator's clock (gTimeZoneOffset) follows that of this computer.
#pragma once

#include <cstdint>

void TakeComputerZone();

// Only when the computer's offset is another than when it was last taken, for the operator may have set his own. True
// then.
bool FollowComputerZone();

// The seconds by which the computer's offset has changed since.
int32_t ZoneChangeAhead();
