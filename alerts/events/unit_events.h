// The events that units report, as the operator meets them: the files of the week, and the windows that raise alarms.
#pragma once

#include <cstdint>
#include <string>

#include "base/geo/projection.h"

struct UnitEvent;

// The kind of an event message that is recorded with its alert even for a track that is not watched.
inline constexpr int kEmergencyEventKind = 21;
inline constexpr int kTyreEventKind = 23;

// Adds a line to today's event file, and with `alert` to the popup of new events. Nothing for a track that is not
// watched (IsTrackWatched), except an alert of kEmergencyEventKind.
void RecordEventMessage(const std::string& text, uint32_t time, int32_t latitude, int32_t longitude, int track,
                        bool alert, int kind);

// Adds a line to the alarm list EMERGENCYEVENT, which opens even when pop-ups are hidden. It makes no sound.
void AddEventWarning(const std::string& vehicle, const std::string& what, uint32_t time, GeoPoint place);

// Adds a numbered emergency to the window WMBEMERGENCY and asks the database clients for its shop number.
void ShowUnitEmergencyWindow(int track, int32_t latitude, int32_t longitude, uint32_t time);

// A client's answer to that question. False when the window is not open.
bool SetEmergencyShopNumber(const std::string& trackName, uint32_t number, const std::string& shopNumber);

// The sound of a line in the alarm list, when sounds are on. It repeats until the list is closed, unless the operator
// has asked for single sounds, and never takes the place of a repeating emergency sound.
inline constexpr char kWarningSound[] = "alert.wav";
void SoundAlarm(const std::string& file);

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
