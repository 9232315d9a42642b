// Fetches the positions that a unit has stored, block by block, into its track's history.
#pragma once

#include <cstdint>

// As `since`: whatever the unit has not handed over yet.
constexpr uint32_t kAllNewPoints = 0xFFFFFFFF;

// Asks for the positions after `since`. Those after `until` are not kept, and end the fetch.
void StartHistoryFetch(int track, uint32_t since, uint32_t until);
void StopHistoryFetch(int track);

// Asks how many positions the unit holds, and from when. The answer fills the track's window POSITIONHISTORY. A fetch
// that is running ends with its next block.
void RequestHistorySummary(int track);
