// The clocks.
#include "platform/clock.h"

#include <chrono>
#include <ctime>
#include <optional>
#include <thread>
#include <utility>

namespace {

struct Reading {
    i64 ticks, wall;  // milliseconds
};

std::optional<Reading> gStopped;
Reading gAhead{};

i64 Milliseconds(clockid_t clock) {
    timespec now{};
    clock_gettime(clock, &now);
    return i64{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
}

// They go on while the computer sleeps, which the steady clock does not.
i64 Ticks() {
    return gStopped ? gStopped->ticks : Milliseconds(CLOCK_BOOTTIME);
}

i64 Wall() {
    return gStopped ? gStopped->wall : Milliseconds(CLOCK_REALTIME);
}

}  // namespace

DWORD GetTickCount() {
    return static_cast<DWORD>(Ticks() + gAhead.ticks);
}

u32 CurrentUnixTime() {
    return static_cast<u32>((Wall() + gAhead.wall) / 1000);
}

i32 LocalZoneOffset() {
    static std::time_t last = -1;
    static i32 offset = 0;
    const std::time_t now = CurrentUnixTime();
    if (std::exchange(last, now) == now) return offset;
    std::tm local{};
    tzset();  // the zone may have been corrected
    localtime_r(&now, &local);
    return offset = static_cast<i32>(local.tm_gmtoff);
}

std::tm ClockParts(i64 seconds) {
    const std::time_t time = seconds;
    std::tm parts{};
    gmtime_r(&time, &parts);
    return parts;
}

void Sleep(DWORD milliseconds) {
    if (gStopped)
        AdvanceClock(milliseconds);
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void StopClock() {
    gStopped = Reading{Ticks(), Wall()};
}

void ResumeClock() {
    const Reading stopped{Ticks(), Wall()};
    gStopped.reset();
    gAhead.ticks += stopped.ticks - Ticks();
    gAhead.wall += stopped.wall - Wall();
}

bool IsClockStopped() {
    return gStopped.has_value();
}

void AdvanceClock(DWORD milliseconds) {
    gAhead.ticks += milliseconds;
    gAhead.wall += milliseconds;
}

void SetUnixTime(u32 seconds) {
    gAhead.wall = seconds * i64{1000} - Wall();
}
