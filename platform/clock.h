// The clocks. Tests can stop them and move them on; timers follow.
#pragma once

#include <ctime>

#include "platform/types.h"

DWORD GetTickCount();             // milliseconds; wraps, so compare by unsigned difference
u32 CurrentUnixTime();            // seconds since 1970
i32 LocalZoneOffset();            // seconds that local time is ahead of UTC now
std::tm ClockParts(i64 seconds);  // the date and time of day, of seconds since 1970
void Sleep(DWORD milliseconds);   // moves a stopped clock on instead of waiting

// For tests. A stopped clock moves only by AdvanceClock and Sleep.
void StopClock();
void ResumeClock();
bool IsClockStopped();
void AdvanceClock(DWORD milliseconds);
void SetUnixTime(u32 seconds);
