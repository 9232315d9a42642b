// Live positions: what a fix from a unit or from the gateway does to its track.
#pragma once

#include "model/track_types.h"
#include "model/unit_message.h"

// The value that client lines carry for a fix that brought none.
constexpr uint32_t kNoFixValue = 0xFFFFFFFF;

struct UnitFixReport {
    uint32_t time;  // 0: the unit has no position
    int32_t latitude;
    int32_t longitude;
    uint8_t speedKmh;
    uint8_t heading;  // in units of 2 degrees
    uint32_t value;
};

// Moves a track that is on line and tells the database clients. A `repeated` fix is only told.
void ApplyUnitFix(int track, UnitFixReport fix, bool repeated = false);

// kPositionType: any number of 14-byte fixes; and the single fix of 26, 28 or 32 bytes.
void HandleLivePositionBlock(int port, const UnitMessageView& message, int track);
void HandleOffSchedulePosition(int port, const UnitMessageView& message, int track);

// kLoadedPositionType: one fix, and a further body chosen by byte 32.
void HandleLoadedPositionBlock(int port, const UnitMessageView& message, int track);

ScheduleState ScheduleStateOf(int minutesLate);
