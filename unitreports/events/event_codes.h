// What the files that handle a unit's events share. Plug-ins hear of most events and may do anything to the tracks,
// even log out: every step here copes with a track that is gone.
#pragma once

#include "alerts/events/unit_events.h"
#include "model/language.h"
#include "unitreports/events/unit_event.h"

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

// Records an event message when the organisation wants those of that kind. Nothing without a track.
void RecordUnitEvent(const UnitEvent& event, int track, EventKind kind, const std::string& text);

// A vehicle has left the place where it was locked.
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

// routes.cpp
std::string RouteAlertTime();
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
