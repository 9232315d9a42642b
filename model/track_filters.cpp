// Applies the choices above the vehicle list to a track.
#include "model/track_filters.h"

#include "model/organisation.h"
#include "model/track_tables.h"
#include "model/track_types.h"

bool PassesGroupFilters(const TrackRecord& record, const Territory* territory) {
    if (gTruckTypeFilter != 0 && record.truckTypeId != gTruckTypeFilter) return false;
    if (gSubTerritoryFilter != 0) return record.territoryId == gSubTerritoryFilter;
    return !territory || FindById(territory->subTerritories, record.territoryId);
}

bool IsTrackChosen(int track) {
    return !gTrackActivity[track].pluginFilterMatch &&
           PassesGroupFilters(gTracks[track], FindById(gTerritories, gTerritoryFilter));
}

bool IsTrackWatched(int track) {
    return gHistoryMode ? IsTrackChosen(track) : gTrackActivity[track].listed;
}
