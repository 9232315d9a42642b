#include "tracks/setup/exclusive_tracks.h"

#include <algorithm>

#include "gateway/login.h"
#include "gateway/services.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "tracks/controls/button_layouts.h"

namespace {

bool IsChosen(int track) {
    if (gTracks[track].kind != kGatewayTrack || gTrackActivity[track].linkState < kLinkOnLine) return false;
    const Territory* territory = FindTerritoryOf(gTracks[track].territoryId);
    return territory && std::ranges::count(gExclusiveTracks.territories, territory->name) > 0;
}

}  // namespace

void AnnounceExclusiveTracks() {
    for (int track = 0; track < gTrackCount; ++track)
        if (IsChosen(track) && !gTrackActivity[track].lineBlocked)
            SendGatewayTextMessage(gTracks[track].name, kExclusiveTracksKind, "");
    gHasBlockedLines = !gExclusiveTracks.territories.empty();
}

void ClaimExclusiveTracks() {
    for (TrackActivity& activity : gTrackActivity) activity.lineBlocked = false;
    RefreshTrackControlButtons();
    AnnounceExclusiveTracks();  // else a station that has had one of them would ask for it back
    ReleaseBlockedLines();      // also those of a station that could not, because its program has ended
    AnnounceExclusiveTracks();
}
