// What units read from their engines, as lines for the plug-ins and the database clients.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

// The vehicle at the moment of an event or a fault.
struct EngineSample {
    int track = -1;
    int32_t latitude = 0;
    int32_t longitude = 0;
    uint32_t time = 0;
    uint32_t odometer = 0;
    uint8_t speedKmh = 0;
    int32_t heading = 0;
    int8_t acceleration = 0;
    uint16_t rpm = 0;
    bool braking = false;
};

// The items of a reading are numbered from 1 to 73. Those with a name of their own are not taken from `values`.
struct EngineReading {
    EngineSample sample;                               // 1 to 8, 11 and 12
    uint8_t event = 0;                                 // 13
    std::array<int64_t, 73> values{};                  // by their numbers, in the unit's own measures
    std::optional<std::array<uint8_t, 8>> eightBytes;  // 21
    uint32_t secondTime = 0;                           // 73; 0 for none
};
void ReportEngineReadingToDb(const EngineReading& reading);

struct EngineFault {
    EngineSample sample;
    uint8_t mid = 0;  // the part of the vehicle that reports it
    uint16_t code = 0;
    uint16_t failureMode = 0;
    bool isParameter = false;  // else the code names a subsystem
    bool active = false;
};
void ReportEngineFaultToDb(const EngineFault& fault);
