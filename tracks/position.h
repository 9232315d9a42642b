// The one road by which a position enters a track.
#pragma once

#include <cstdint>
#include <optional>

// Off while a history is being fetched, when looking up every address would only slow it down.
inline bool gLocationTextEnabled = true;

// Records the fix in the track's history file, moves its symbol, refreshes the windows that show
// it and checks it against the alert regions. Coordinates out of range are clamped; a negative
// time and a repeat of the newest fix are ignored.
// Without `moveSymbol` (a position from the past) the fix is only recorded. `reportedSpeed` is in
// km/h; without it the speed is computed from the last two fixes.
void UpdateTrackPosition(int track, int32_t latitude, int32_t longitude, int32_t time, bool moveSymbol = true,
                         std::optional<double> reportedSpeed = {});

// Whether a fix of that time may move the track: it is not older than the current one.
bool IsFixInOrder(int track, uint32_t time);

void NoteUnitHeard(int track);

// Notes that the unit was heard with a fix of that time; false when the track has that fix already.
bool NoteFixHeard(int track, uint32_t time);
