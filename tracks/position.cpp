// Applies a position to a track: history, recent fixes, speed, maps, windows and alert regions.
#include "tracks/position.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "alerts/regions/regions.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"
#include "tracks/controls/controls.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"
#include "tracks/list/list.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/comm_status.h"
#include "tracks/status/status.h"
#include "tracks/track_messages.h"

namespace {

constexpr int64_t kLatestRecordedAhead = 86400;  // seconds; a later date is a receiver's fault
constexpr int kStandingPixels = 5;

// When the array is full its oldest entry moves out.
template <size_t Size>
void AddNewest(std::array<PositionFix, Size>& fixes, int& newest, const PositionFix& fix) {
    if (newest + 1 < int{Size})
        ++newest;
    else
        std::shift_left(fixes.begin(), fixes.end(), 1);
    fixes[newest] = fix;
}

bool MovesSymbol(const PositionFix& from, const PositionFix& to) {
    const POINT a = MapPixel(from), b = MapPixel(to);
    return std::abs(int64_t{a.x} - b.x) > kStandingPixels || std::abs(int64_t{a.y} - b.y) > kStandingPixels;
}

void StoreFix(TrackActivity& activity, const PositionFix& fix, std::optional<double> reportedSpeed) {
    const PositionFix previous = activity.CurrentFix();
    if (reportedSpeed || !activity.HasFix())
        activity.speed = reportedSpeed.value_or(0);
    else if (fix.time > previous.time)
        activity.speed = SpeedBetween(previous, fix);

    if (activity.trailIndex < 0 || MetresBetween(activity.trailFixes[activity.trailIndex], fix) > gMinTrailSpacing)
        AddNewest(activity.trailFixes, activity.trailIndex, fix);
    AddNewest(activity.recentFixes, activity.recentIndex, fix);
}

// Some buttons of the activation window need a track that has a position.
void EnableActionButtonsAfterFirstFix() {
    if (!gTrackActionWindow) return;
    HWND list = nullptr;
    for (const int id : {kActionFollowList, kActionStateList})
        if (SendDlgItemMessage(gTrackActionWindow, id, LB_GETCURSEL) >= 0) list = GetDlgItem(gTrackActionWindow, id);
    EnableTrackActionButtons(gTrackActionWindow, list);
}

void InvalidateTrack(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    if (!activity.HasFix()) return;
    const POINT pixel = MapPixel(activity.CurrentFix());
    InvalidateTrackOnMap(track, pixel.x, pixel.y);
    InvalidateTrackTail(track);
    if (!gReferenceWindow) return;
    const POINT reference = ReferenceMapPixel(activity.CurrentFix());
    InvalidateTrackOnReferenceMap(track, reference.x, reference.y);
}

bool IsOnReferenceMap(const PositionFix& fix) {
    return IsNearRect(ReferenceMapPixel(fix), {0, 0, gReferenceViewWidth, gReferenceViewHeight + 1}, 0);
}

// A map moves only at the moment the track leaves it, so an operator who has panned away is not pulled back.
void Follow(const std::optional<PositionFix>& before, const PositionFix& fix) {
    if (gReferenceWindow && !IsOnReferenceMap(fix) && (!before || IsOnReferenceMap(*before)))
        RecentreReferenceMap(fix.latitude, fix.longitude);
    if (gReferenceWindow && gRefMapFollows) return;
    if (IsPointInMapView(MapPixel(fix)) || (before && !IsPointInMapView(MapPixel(*before)))) return;
    PointOutTrack(gFollowedTrack);
}

void MoveSymbol(int track, const PositionFix& fix, std::optional<double> reportedSpeed) {
    TrackActivity& activity = gTrackActivity[track];
    const auto before = activity.HasFix() ? std::optional(activity.CurrentFix()) : std::nullopt;
    InvalidateTrack(track);
    StoreFix(activity, fix, reportedSpeed);
    InvalidateTrack(track);
    if (!before) EnableActionButtonsAfterFirstFix();
    if (track == gFollowedTrack && !gHistoryMode) Follow(before, fix);
}

// For these users the server watches the regions, unless the organisation relays the alerts through them.
bool WatchesAlertRegions() {
    return gOrgRelayMode || (gUserLevel != kServerLevel && gUserLevel != kSupervisorLevel);
}

}  // namespace

void UpdateTrackPosition(int track, int32_t latitude, int32_t longitude, int32_t time, bool moveSymbol,
                         std::optional<double> reportedSpeed) {
    if (time < 0 || !IsTrack(track)) return;
    const PositionFix fix{static_cast<uint32_t>(time), std::clamp(latitude, -kPoleLatitude, kPoleLatitude),
                          std::clamp(longitude, 0, kFullTurn)};
    RefreshTrackStatusWindow(track);
    RefreshTrackInfoBox(track);
    TrackActivity& activity = gTrackActivity[track];
    const bool hadFix = activity.HasFix();
    if (hadFix && activity.CurrentFix() == fix) return;

    if (time < CurrentUnixTime() + kLatestRecordedAhead) AppendTrackHistoryFix(track, fix);
    activity.historyCursor = time;
    activity.fixSource = kReceiverTracking;
    if (gTrackCommStatusWindow) PostMessage(gTrackCommStatusWindow, kTrackChangedMessage, track);
    if (!moveSymbol) return RefreshSensorStatusPanel(track, fix, true, false);

    const bool locate = std::exchange(activity.locateOnNextFix, -1) >= 0;
    const bool moves = !hadFix || MovesSymbol(activity.CurrentFix(), fix);
    if (moves)
        MoveSymbol(track, fix, reportedSpeed);
    else if (LabelsShowValues() || gTrackDisplayFlags & kShowDirection)
        InvalidateTrack(track);  // a vehicle that has stopped or turned must not keep its speed or arrow
    if (locate) PointOut({fix.latitude, fix.longitude});
    RefreshSensorStatusPanel(track, fix, moves, true);
    // Also for a step too small to see: an alarm must not depend on the scale of the map.
    if (WatchesAlertRegions()) CheckTrackAgainstAlertRegions(track, fix);
}

void NoteUnitHeard(int track) {
    TrackActivity& activity = gTrackActivity[track];
    if (activity.silent) InvalidateTrackList();
    activity.reporting = true;
    activity.silent = false;
    activity.lastHeard = CurrentUnixTime();
}

bool NoteFixHeard(int track, uint32_t time) {
    TrackActivity& activity = gTrackActivity[track];
    activity.reporting = !activity.HasFix() || activity.CurrentFix().time != time;
    if (activity.reporting) NoteUnitHeard(track);
    return activity.reporting;
}

// A current fix from the future comes from a wrong clock, and must not nail the vehicle to the spot.
bool IsFixInOrder(int track, uint32_t time) {
    constexpr uint32_t kMostSecondsAhead = 300;
    const uint32_t current = gTrackActivity[track].CurrentFix().time;
    return time >= current || current > CurrentUnixTime() + kMostSecondsAhead;
}
