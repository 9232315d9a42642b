// Finds the track at the marked point, and brings the map to a track.
#include "tracks/drawing/map_hits.h"

#include <utility>

#include "model/track_tables.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/list/panel.h"
#include "unitcomm/messages/queue.h"

namespace {

constexpr int kHitPixels = 7;

bool IsHit(int track, TrackFilter filter) {
    const TrackActivity& activity = gTrackActivity[track];
    if (!activity.IsActive() || !activity.HasFix() || !activity.listed || IsLinkDown(track)) return false;
    if (gTracks[track].kind != kHistoryTrack && IsHiddenByLineFilter(track)) return false;
    if (filter == TrackFilter::OnLine && !activity.IsOnLine()) return false;
    if (filter == TrackFilter::ActiveGateway && gTracks[track].kind != kGatewayTrack) return false;
    return IsAtMarkedPoint(activity.CurrentFix().latitude, activity.CurrentFix().longitude);
}

}  // namespace

bool IsAtMarkedPoint(int latitude, int longitude) {
    return IsDrawnNear(latitude, longitude, {gMarkedPointX, gMarkedPointY}, kHitPixels);
}

int FindTrackAtMark(TrackFilter filter, int first) {
    for (int track = first; track < gTrackCount; ++track)
        if (IsHit(track, filter)) return track;
    return -1;
}

void CentreMapOnTrack(int track) {
    if (!IsTrack(track) || gTrackActivity[track].CurrentFix().IsNull()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SetMapCentre(fix.latitude, fix.longitude);
    RecentreMap(fix.latitude, fix.longitude);
    gTrackListener.chosen(track);
}

void ShowTrackOnMap(int track) {
    if (!IsTrack(track) || gTrackActivity[track].CurrentFix().IsNull()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    ShowMapPoint(fix.latitude, fix.longitude);
    gTrackListener.chosen(track);
}

void ChangeFollowedTrack(int track) {
    gTrackListener.changed(std::exchange(gFollowedTrack, track));
    gTrackListener.changed(track);
    RunStep(PanelStep::EnableButtons);
}

void FollowOnMap(int track) {
    ChangeFollowedTrack(track);
    gFollowsInMiddle ? CentreMapOnTrack(track) : ShowTrackOnMap(track);
}
