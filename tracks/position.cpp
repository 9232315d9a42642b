// Applies a position to a track: history, recent fixes, speed, maps, windows and alert regions.
#include "tracks/position.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "alerts/regions/regions.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/options.h"
#include "model/report_time.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/view/map_view.h"
#include "shell/view/reference_map.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/history/history_files.h"
#include "tracks/history/search.h"
#include "tracks/list/list.h"
#include "tracks/track_messages.h"

namespace {

constexpr uint32_t kLatestRecordedAhead = 86400;  // seconds; a later date is a receiver's fault

// A vehicle has a new clock when for so long all its fixes were behind what it had told, and as far apart as they came.
// Those from a unit's memory come faster.
constexpr uint32_t kNewClockSeconds = 300;
constexpr int64_t kOutOfStepSeconds = 60;

// When the array is full its oldest entry moves out.
template <size_t Size>
void AddNewest(std::array<PositionFix, Size>& fixes, int& newest, const PositionFix& fix) {
    if (newest + 1 < int{Size})
        ++newest;
    else
        std::shift_left(fixes.begin(), fixes.end(), 1);
    fixes[newest] = fix;
}

PositionFix WithinRange(int32_t latitude, int32_t longitude, uint32_t time) {
    return {time, std::clamp(latitude, -kPoleLatitude, kPoleLatitude), std::clamp(longitude, 0, kFullTurn)};
}

void RecordFix(int track, const PositionFix& fix) {
    if (fix.time < CurrentUnixTime() + kLatestRecordedAhead) AppendTrackHistoryFix(track, fix);
}

bool KeepsStep(const TrackActivity& activity, uint32_t time) {
    const int64_t passed = (GetTickCount() - activity.lateFixTick) / 1000;
    return activity.lateFixTime != 0 && std::abs(int64_t{time} - activity.lateFixTime - passed) <= kOutOfStepSeconds;
}

// A date that is certainly false is no measure for what follows.
bool IsBehind(uint32_t time, uint32_t latest) {
    return time < latest && latest < CurrentUnixTime() + kLatestRecordedAhead;
}

bool IsByNewClock(const TrackActivity& activity, uint32_t time) {
    return GetTickCount() - activity.lateFixTick >= kNewClockSeconds * 1000 && KeepsStep(activity, time);
}

void FollowClock(TrackActivity& activity, uint32_t time) {
    auto& reports = activity.latestReports;
    if (time >= std::max(activity.CurrentFix().time, std::ranges::max(reports))) {
        activity.lateFixTime = 0;
    } else if (IsByNewClock(activity, time)) {
        for (uint32_t& latest : reports) latest = std::min(latest, time);  // else nothing new would be the latest
    } else if (!KeepsStep(activity, time)) {
        activity.lateFixTime = time;
        activity.lateFixTick = GetTickCount();
    }
}

double SpeedAt(const TrackActivity& activity, const PositionFix& fix) {
    if (!activity.HasFix()) return 0;
    return fix.time > activity.CurrentFix().time ? SpeedBetween(activity.CurrentFix(), fix) : activity.speed;
}

void StoreFix(TrackActivity& activity, const PositionFix& fix) {
    if (activity.trailIndex < 0 || MetresBetween(activity.trailFixes[activity.trailIndex], fix) > gMinTrailSpacing)
        AddNewest(activity.trailFixes, activity.trailIndex, fix);
    AddNewest(activity.recentFixes, activity.recentIndex, fix);
    activity.shownFix = fix;
}

void InvalidateTrack(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    if (!activity.HasFix()) return;
    const POINT pixel = MapPixel(SymbolFix(activity));
    InvalidateTrackOnMap(track, pixel.x, pixel.y);
    InvalidateTrackTail(track);
    if (!gReferenceWindow) return;
    const POINT reference = ReferenceMapPixel(SymbolFix(activity, ReferenceMapPixel));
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
    if (!IsPointInMapView(MapPixel(fix)) && (!before || IsPointInMapView(MapPixel(*before))))
        GoAlongTo({fix.latitude, fix.longitude});
}

// A step that neither map would show moves only the latest place, so that a parked vehicle does not tremble or lose its
// tail.
void MoveTrack(int track, const PositionFix& fix) {
    TrackActivity& activity = gTrackActivity[track];
    const auto before = activity.HasFix() ? std::optional(SymbolFix(activity)) : std::nullopt;
    if (before && AreAtOnePixel(MapPixel(*before), MapPixel(fix)) &&
        (!gReferenceWindow || AreAtOnePixel(ReferenceMapPixel(*before), ReferenceMapPixel(fix)))) {
        activity.shownFix = *before;
        activity.recentFixes[activity.recentIndex] = fix;
        // One that has stopped or turned must not keep its speed or arrow.
        if (LabelsShowValues() || gTrackDisplayFlags & kShowDirection) InvalidateTrack(track);
        if (track == gFollowedTrack && !gHistoryMode) Follow(before, fix);
        return;
    }
    InvalidateTrack(track);
    StoreFix(activity, fix);
    InvalidateTrack(track);
    if (!before) gTrackListener.changed(track);  // some buttons need a track that has a position
    if (track == gFollowedTrack && !gHistoryMode) Follow(before, fix);
}

}  // namespace

bool UpdateTrackPosition(int track, int32_t latitude, int32_t longitude, uint32_t time, std::optional<double> speed,
                         std::optional<int> heading) {
    if (!IsTrack(track) || !IsFixTime(time)) return false;
    const PositionFix fix = WithinRange(latitude, longitude, time);
    TrackActivity& activity = gTrackActivity[track];
    const bool hadFix = activity.HasFix();
    if (hadFix && activity.CurrentFix() == fix) return true;

    RecordFix(track, fix);
    activity.fixSource = kReceiverTracking;
    if (gTrackCommStatusWindow) PostMessage(gTrackCommStatusWindow, kTrackChangedMessage, track);
    FollowClock(activity, time);
    if (!IsFixInOrder(track, time) || fix.IsNull()) return false;

    activity.speed = speed ? *speed : SpeedAt(activity, fix);
    if (heading) activity.heading = int16_t(*heading);
    MoveTrack(track, fix);
    if (TakeLocateRequest(track)) ShowMapPoint(fix.latitude, fix.longitude, MarkedBy::Program);
    gTrackListener.moved(track);
    CheckTrackAgainstAlertRegions(track, fix);
    if (IsTrack(track)) gTrackListener.regionsChecked(track);
    return IsTrack(track);
}

void RecordStoredPosition(int track, int32_t latitude, int32_t longitude, uint32_t time) {
    if (IsTrack(track) && IsFixTime(time)) RecordFix(track, WithinRange(latitude, longitude, time));
}

bool IsFixTime(uint32_t time) {
    return time != 0 && IsReportTime(time);
}

bool IsFixInOrder(int track, uint32_t time) {
    const TrackActivity& activity = gTrackActivity[track];
    return !IsBehind(time, activity.CurrentFix().time) || IsByNewClock(activity, time);
}

bool TakeAsLatest(int track, ReportTopic topic, uint32_t time) {
    if (!IsFixTime(time)) return true;
    uint32_t& latest = gTrackActivity[track].latestReports[size_t(topic)];
    if (IsBehind(time, latest)) return false;
    latest = time;
    return true;
}

void NoteUnitHeard(int track) {
    TrackActivity& activity = gTrackActivity[track];
    if (activity.silent) InvalidateTrackList();
    activity.reporting = true;
    activity.silent = false;
    activity.lastHeard = GetTickCount();
}

bool NoteFixHeard(int track, uint32_t time) {
    TrackActivity& activity = gTrackActivity[track];
    activity.reporting = !activity.HasFix() || activity.CurrentFix().time != time;
    if (activity.reporting) NoteUnitHeard(track);
    return activity.reporting;
}
