// The events that a unit reports: regions, stops, speeding, inputs and the rest. Plug-ins hear of most events and may
// do anything to the tracks, even log out: every step here copes with a track that is gone.
#pragma once

#include "alerts/events/unit_events.h"
#include "model/language.h"
#include "model/unit_message.h"

// UnitEvent::eventClass. The codes kStillFamily and kIdleFamily use the class to name their member instead.
constexpr uint8_t kInputsClass = 5;
constexpr uint8_t kTemperatureClass = 9;
constexpr uint8_t kLineClass = 10;

// UnitEvent::code
enum EventCode : uint8_t {
    kRegionEntry = 2,
    kRegionExit = 4,
    kRouteLeft = 5,
    kRouteRegained = 6,
    kEarlyArrival = 7,
    kLateDeparture = 14,  // the last of those at a stop
    kSpeeding = 15,
    kStillFamily = 16,
    kHaveAntenna = 17,
    kLostAntenna = 18,
    kHavePosition = 19,
    kLostPosition = 20,
    kSpeedingEnd = 21,
    kHeat = 23,
    kHeatEnd = 25,
    kCold = 26,
    kColdEnd = 28,
    kTimeLapse = 29,
    kUnitOnLine = 30,
    kUnitOffLine = 31,
    kRouteEnd = 32,
    kIdleFamily = 33,
    kRouteStart = 34,
    kHumidity = 35,
    kHumidityEnd = 37,
    kDryness = 38,
    kDrynessEnd = 40,
};

// The classes of kStillFamily and of kIdleFamily.
enum StillClass : uint8_t { kStill, kMoving, kStillRepeat, kStolen, kNoDriverLogIn };
enum IdleClass : uint8_t { kIdle, kIdleEnd, kIdleGoesOn };

// The inputs of an event of kInputsClass; bit i is the unit's input i. Ignition is bit 7 of 8, else bit 16.
struct InputChanges {
    int count = 8;  // 8, 17 or 24
    uint32_t changed = 0;
    uint32_t active = 0;
};

// These tell no speed: a part of the stop's number stands in its place.
constexpr bool IsAtStop(uint8_t eventClass, uint8_t code) {
    return eventClass != kInputsClass && code >= kEarlyArrival && code <= kLateDeparture;
}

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
std::string UnitEventText(const UnitEvent& event, StringLoader load = LoadPassedOnString);

// alarms.cpp: the door through which the alarms of units reach the operator. Raises what somebody must see in a message
// of any kind. It is asked of each one, before anybody asks whether the vehicle is active, served here or set up;
// `track` is -1 for one that is not, which has only the sender's name. Port -1: the gateway has rebuilt the message.
void RaiseAlarms(int port, const UnitMessageView& message, int track, const std::string& sender);

// unit_event.cpp. Port -1: the record came through the gateway.
void HandleUnitEventReport(int port, const UnitMessageView& message, int track);

// Records an event message when the organisation wants those of that kind. Nothing without a track.
void RecordUnitEvent(const UnitEvent& event, int track, EventKind kind, const std::string& text);

// codes.cpp. A vehicle has left the place where it was locked.
bool IsLockBroken(const UnitEvent& event);
void RaiseLockAlarm(const UnitEvent& event, int track);
constexpr int kLockedMovedText = 1275;

// A text with the region behind it. On the screen a blank parts them; clients and files have never had one there.
std::string WithRegion(const std::string& text, const std::string& region, StringLoader load);

// The text of the event's code alone; and what the code does beyond it.
std::string EventCodeText(const UnitEvent& event, StringLoader load = LoadPassedOnString);
void ActOnEventCode(const UnitEvent& event, int track);

// emergency.cpp. Masked: the position of a stranger on a port, since only a track knows its mask.
void RaiseEmergency(bool masked, const UnitMessageView& message, int track, const std::string& sender);

// routes.cpp. An alert has the time that the unit tells, so that it stays the same one when it is told again.
std::string RouteAlertTime(uint32_t reported);
void ActOnRouteEvent(const UnitEvent& event, int track);

// temperatures.cpp
bool HasTemperatureReading(const UnitEvent& event);
std::string WithTemperatureReading(const UnitEvent& event, const std::string& text);
bool IsTemperatureAlarm(const UnitEvent& event);  // too hot, or too cold
void ListTemperatureEvent(const UnitEvent& event, int track);
void ActOnTemperatureEvent(const UnitEvent& event, int track);

// inputs.cpp
std::string ChangedInputsText(const InputChanges& inputs, StringLoader load = LoadPassedOnString);
void RaiseInputAlarms(const UnitEvent& event, int track, const std::string& sender, GeoPoint place);
void StoreInputStates(const UnitEvent& event, int track);  // unless a later report has come before it
void HandleInputsEvent(const UnitEvent& event, int track);
void ReportInputsToClients(const UnitEvent& event, int track);
