// The one road by which a position enters a track.
#pragma once

#include <cstdint>
#include <optional>

enum class ReportTopic : uint8_t;

// Applies a fix that has just been reported. It goes into the track's history file. When it is in order and has a place
// it also becomes the current one: only then do the speed, the heading, the symbol, the windows and the alert regions
// change. Coordinates out of range are clamped; a repeat is ignored, and so is what has no IsFixTime. `speed` is in
// km/h; without it the speed is computed from the last two fixes. `heading` is in steps of 2 degrees, -1 for unknown.
// True when the vehicle is there now. False also when the track is gone: a plug-in may hear of what the fix sets off.
bool UpdateTrackPosition(int track, int32_t latitude, int32_t longitude, uint32_t time,
                         std::optional<double> speed = {}, std::optional<int> heading = {});

// For a fix from a unit's memory, which says nothing about now.
void RecordStoredPosition(int track, int32_t latitude, int32_t longitude, uint32_t time);

// False for 0, which says that there is no position, and for what can only be a fault.
bool IsFixTime(uint32_t time);

// Whether a fix of that time would be the latest of the vehicle, by what that has sent before: no two clocks are alike.
bool IsFixInOrder(int track, uint32_t time);

// Whether a report of that time is the latest about its topic, as which it then counts. One that comes late, as when a
// unit empties its memory, is recorded and raises its alarm, but says nothing about now.
bool TakeAsLatest(int track, ReportTopic topic, uint32_t time);

void NoteUnitHeard(int track);

// Notes that the unit was heard with a fix of that time; false when the track has that fix already.
bool NoteFixHeard(int track, uint32_t time);
