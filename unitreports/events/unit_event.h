// The events that a unit reports: regions, stops, speeding, inputs and the rest.
#pragma once

#include <cstdint>
#include <string>

#include "model/unit_message.h"

// UnitEvent::eventClass. The codes kStillFamily and kIdleFamily use the class to name their member instead.
constexpr uint8_t kInputsClass = 5;
constexpr uint8_t kTemperatureClass = 9;
constexpr uint8_t kLineClass = 10;

// The inputs of an event of kInputsClass; bit i is the unit's input i. Ignition is bit 7 of 8, else bit 16.
struct InputChanges {
    int count = 8;  // 8, 17 or 24
    uint32_t changed = 0;
    uint32_t active = 0;
};

struct UnitEvent {
    uint8_t type = 0;
    uint8_t eventClass = 0;
    uint8_t code = 0;
    std::string data;  // a region, a route, a signal strength or "sensor:value"
    InputChanges inputs;
    bool unitFault = false;
    uint8_t auxiliary = 0;  // the heading in steps of 2 degrees, or the low byte of a stop's number
    uint32_t time = 0;
    int32_t latitude = 0;  // unmasked and within range
    int32_t longitude = 0;
    double value = 0;
    double speed = 0;  // metres per second
};

// Reads the record of 50 bytes, or its short form of 48. This is the one place that takes the track's mask off an
// event's position.
UnitEvent DecodeUnitEvent(const UnitMessageView& message, int track);

// What happened, in words, with the name of its region or the texts of the changed inputs. Changes nothing.
std::string UnitEventText(const UnitEvent& event);
std::string ShownUnitEventText(const UnitEvent& event);  // the same for the screen

// alarms.cpp: the door through which the alarms of units reach the operator. Raises what somebody must see in a message
// of any kind. It is asked of each one, before anybody asks whether the vehicle is active, served here or set up;
// `track` is -1 for one that is not, which has only the sender's name. Port -1: the gateway has rebuilt the message.
void RaiseAlarms(int port, const UnitMessageView& message, int track, const std::string& sender);

// Port -1: the record came through the gateway.
void HandleUnitEventReport(int port, const UnitMessageView& message, int track);
