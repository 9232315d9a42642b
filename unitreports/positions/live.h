// Live positions: what a fix from a unit or from the gateway does to its track.
#pragma once

#include "model/unit_message.h"

constexpr uint8_t kUnknownHeading = 255;
// The value that client lines carry for a fix that brought none.
constexpr uint32_t kNoFixValue = 0xFFFFFFFF;

// Moves a track that is on line and tells the database clients. Time 0 means that the unit has no position.
// The heading is in units of 2 degrees. A `repeated` fix is only told.
void ApplyUnitFix(int track, uint32_t time, int32_t latitude, int32_t longitude, uint8_t speedKmh, uint8_t heading,
                  uint32_t value, bool repeated = false);

// What the messages with one fix share in bytes 10 to 31, with the position brought into range.
struct SingleFix {
    uint32_t time;
    int32_t latitude;
    int32_t longitude;
    uint8_t speedKmh;
    uint8_t heading;
    uint32_t value;
};
SingleFix ReadSingleFix(const UnitMessageView& message);

// kPositionType: any number of 14-byte fixes; and the single fix of 26, 28 or 32 bytes.
void HandleLivePositionBlock(int port, const UnitMessageView& message, int track);
void HandleOffSchedulePosition(int port, const UnitMessageView& message, int track);

// kLoadedPositionType: one fix, and a further body chosen by byte 32.
void HandleLoadedPositionBlock(int port, const UnitMessageView& message, int track);
// Gives a handler to the row of such a body: 0 to 2 are temperatures, 3 the schedule, 4 the radio signal.
using PositionSubtypeHandler = void (*)(int track, const UnitMessageView& message);
void SetPositionSubtypeHandler(uint8_t key, PositionSubtypeHandler handler);
