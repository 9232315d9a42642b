// Which tracks the operator watches: the choices above the vehicle list.
#pragma once

#include <cstdint>

#include "model/organisation.h"
#include "model/track_types.h"

inline uint32_t gTerritoryFilter = 0;  // chosen ids; 0 = all
inline uint32_t gSubTerritoryFilter = 0;
inline uint32_t gTruckTypeFilter = 0;

// Whether the operator is to hear of the vehicle's events: it is of the territory, part and kind that he has chosen,
// and no plug-in hides it. Its link does not count, for that changes with the very report that brings an alarm.
bool IsTrackChosen(int track);

// Whether he also sees it: it is listed, or only the history view keeps it off the list.
bool IsTrackWatched(int track);

// Of territory, sub-territory and truck type. The territory is that of gTerritoryFilter; null for all.
bool PassesGroupFilters(const TrackRecord& record, const Territory* territory);
