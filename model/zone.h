// How the operator's clock (gTimeZoneOffset) follows that of this computer.
#pragma once

#include <cstdint>

void TakeComputerZone();

// Since it was last taken. Else it is not taken again, for the operator may have set his own.
bool HasComputerZoneChanged();

// The operator's offset at that time, which may lie behind a change to or from summer time.
int32_t ZoneOffsetAt(int64_t time);
