// The events that units report, as the operator meets them: the files of the week, and the windows that raise alarms.
#pragma once

#include <cstdint>
#include <string>

#include "base/geo/projection.h"
#include "model/options.h"

// What is heard when an alarm comes into sight. See ShowAlarmWindow.
struct AlarmSound {
    const char* file = nullptr;
    bool repeats = false;  // until the last window that has raised an alarm with a sound is closed
    int beeps = 0;
};
inline constexpr AlarmSound kEmergencySound{.file = "emergency.wav", .beeps = 2};

// The kinds of event messages, as the files of the week have them.
enum class EventKind {
    Speeding = 2,
    SpeedingEnd,
    Entry,
    Exit,
    LostAntenna,
    HaveAntenna,
    Idle,
    IdleEnd,
    IgnitionOn,
    IgnitionOff,
    Input,
    UnauthorisedIgnition,
    IdleGoesOn = 20,
    Emergency,
    Engine,
    Tyre,
};

// The strings with which events are recorded. More may follow them, such as a region or a speed.
enum EventString {
    kIgnitionOffEvent = 1197,
    kIgnitionOnEvent = 1198,
    kEntryEvent = 1212,
    kExitEvent = 1214,
    kSpeedingEvent = 1335,
    kIdleEvent = 1337,
    kIdleEndEvent = 1338,
    kLostAntennaEvent = 1339,
    kHaveAntennaEvent = 1340,
    kIdleGoesOnEvent = 1352,
    kEmergencyEvent = 1359,
    kUnauthorisedIgnitionEvent = 5200,
};

// What the organisation wants of a kind: kEventRecorded, and kEventAlerts above it.
int EventOptions(EventKind kind);

// As these say, adds a line to today's event file, and a row to the popup of new events. Nothing for a track that the
// operator has not chosen (IsTrackChosen), except an emergency that alerts. Where no event file takes it (track -1: the
// vehicle is not set up), "Alarms" does. Time 0: it is not known.
void RecordEventMessage(int track, const std::string& vehicle, const std::string& text, uint32_t time, GeoPoint place,
                        EventKind kind, const AlarmSound& sound = {});

// Raises an alarm in the list "Alarms", which opens even when pop-ups are hidden. It takes all that have no window of
// their own.
void AddEventWarning(const std::string& vehicle, const std::string& what, uint32_t time, GeoPoint place,
                     const AlarmSound& sound = {"alert.wav", !gPlaySoundOnce});

// Adds a numbered emergency to the window WMBEMERGENCY and asks the database clients for its shop number.
void ShowUnitEmergencyWindow(const std::string& vehicle, GeoPoint place, uint32_t time);

// A client's answer to that question. False when the window is not open.
bool SetEmergencyShopNumber(const std::string& trackName, uint32_t number, const std::string& shopNumber);
