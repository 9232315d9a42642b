// How the operator's clock follows that of this computer.
#pragma once

#include <cstdint>

void TakeComputerZone();

// Since it was last taken. Else it is not taken again, for the operator may have set his own.
bool HasComputerZoneChanged();

// What his clock was ahead of universal time then, or will be. Summer time comes and goes, but an offset that he has
// set himself (gTimeZoneOffset) holds for all times.
int32_t ZoneOffsetAt(int64_t time);

// To local clock seconds, which are the local date and time as if they were universal, and back.
int64_t ToLocalClock(int64_t universal);
// The hour that comes twice in autumn is the first one, or for the end of a span the second; the hour that is left out
// in spring is the one behind it.
int64_t FromLocalClock(int64_t local, bool isEnd = false);
