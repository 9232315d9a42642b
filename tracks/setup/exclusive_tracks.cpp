#include "tracks/setup/exclusive_tracks.h"

#include <algorithm>

#include "gateway/login.h"
#include "gateway/services.h"
#include "model/organisation.h"
#include "model/track_tables.h"

void AnnounceExclusiveTracks() {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kGatewayTrack || gTrackActivity[track].linkState < kLinkOnLine) continue;
        const Territory* territory = FindTerritoryOf(gTracks[track].territoryId);
        if (territory && std::ranges::count(gExclusiveTracks.territories, territory->name) > 0)
            SendGatewayTextMessage(gTracks[track].name, kExclusiveTracksKind, "");
    }
    gHasBlockedLines = !gExclusiveTracks.territories.empty();
}
