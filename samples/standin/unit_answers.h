// What an in-vehicle unit answers to the program's commands, the same behind the stand-in server and on a line.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "samples/standin/unit_application.h"
#include "samples/standin/unit_memory.h"
#include "samples/standin/unit_settings.h"

struct UnitFix {
    uint32_t time = 0;  // 0: the unit has no position
    int32_t latitude = 0;
    int32_t longitude = 0;
    uint8_t speed = 0;      // km/h
    uint8_t heading = 255;  // in steps of 2 degrees; 255 unknown
};

// From degrees (west and south negative), km/h and degrees from north.
UnitFix FixAtDegrees(uint32_t time, double latitude, double longitude, double speed, double heading);

struct UnitState {
    UnitFix fix;
    uint16_t outputs = 0;  // bit k: output k + 1
    bool engineLocked = false;
    UnitSettings settings = {};
    UnitApplication application = {};
    UnitMemory memory = {};
    bool isLorry = false;  // it has temperature sensors and is wired to the engine
};

// The unit's answer to a message (both begin with their type byte); empty when it gives none.
std::string UnitAnswer(std::string_view command, const UnitState& unit);
// The same from a unit that also keeps its settings, its memory, its outputs and its engine lock.
std::string ObeyCommand(std::string_view command, UnitState& unit);

// A live position report with one fix.
std::string UnitPositionReport(const UnitFix& fix);

// A position with the seconds by which the vehicle is behind its schedule.
std::string UnitLatenessReport(const UnitFix& fix, int secondsLate);

// An event report of 50 bytes; `data` holds at most 8 bytes.
std::string UnitEventReport(uint8_t eventClass, uint8_t code, std::string_view data, const UnitFix& fix);
