// The events that units report, as the operator meets them: the files of the week, and the windows that raise alarms.
#pragma once

#include <cstdint>
#include <string>

#include "alerts/events/alarm_sound.h"
#include "base/geo/projection.h"
#include "model/options.h"

// The kind of an event message that is recorded with its alert even for a track that is not watched.
inline constexpr int kEmergencyEventKind = 21;
inline constexpr int kTyreEventKind = 23;

// Adds a line to today's event file, and with `alert` to the popup of new events, with the sound. Nothing for a track
// that the operator has not chosen (IsTrackChosen), except an alert of kEmergencyEventKind.
void RecordEventMessage(const std::string& text, uint32_t time, int32_t latitude, int32_t longitude, int track,
                        bool alert, int kind, const AlarmSound& sound = {});

// An event message of a kind that has a byte of its own in the organisation's settings, as these say. Where no event
// file takes it (track -1: the vehicle is not set up), "Alarms" does. 0: the time is not known.
void RaiseEventMessage(int track, const std::string& vehicle, const std::string& text, uint32_t time, GeoPoint place,
                       int kind, const AlarmSound& sound);

// Raises an alarm in the list "Alarms", which opens even when pop-ups are hidden. It takes all that have no window of
// their own.
void AddEventWarning(const std::string& vehicle, const std::string& what, uint32_t time, GeoPoint place,
                     const AlarmSound& sound = {"alert.wav", !gPlaySoundOnce});

// Adds a numbered emergency to the window WMBEMERGENCY and asks the database clients for its shop number.
void ShowUnitEmergencyWindow(const std::string& vehicle, GeoPoint place, uint32_t time);

// A client's answer to that question. False when the window is not open.
bool SetEmergencyShopNumber(const std::string& trackName, uint32_t number, const std::string& shopNumber);

// The kinds of event messages.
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
    IdleGoesOn = 20,
};
