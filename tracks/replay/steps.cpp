// Moves the cursor of a replay and brings the map, the windows and the plug-ins along.
#include <algorithm>
#include <cmath>

#include "integration/plugins/host.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/windows/chosen_track.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"
#include "tracks/track_messages.h"

namespace {

// In relative time with factor 1, a recorded second takes this long.
constexpr double kMillisecondsPerSecond = 54;
constexpr double kShortestRelativeWait = 100;

// A single step adds or takes away one leg; only after a jump is the way measured from the start.
void MeasureTravelled(int track, const HistoryFile& file, const HistoryLeg& legToCursor) {
    TrackActivity& activity = gTrackActivity[track];
    const int32_t start = activity.historyStart, cursor = activity.historyCursor;
    if (activity.measuredSpan != std::array{start, activity.historyEnd}) MeasureReplaySpan(track, file);

    const int32_t measured = activity.measuredCursor;
    if (cursor == start)
        activity.replayTravelled = 0;
    else if (cursor == activity.historyEnd)
        activity.replayTravelled = activity.replayTotalDistance;
    else if (cursor - kFixSize == measured)
        activity.replayTravelled += legToCursor.metres;
    else if (cursor + kFixSize == measured)
        activity.replayTravelled = std::max(activity.replayTravelled - FindLegTo(file, start, measured).metres, 0.0);
    else if (cursor != measured)
        activity.replayTravelled = MeasureHistory(file, start, cursor).metres;
    activity.measuredCursor = cursor;
}

void InvalidateSymbol(int track) {
    const POINT pixel = MapPixel(gTrackActivity[track].recentFixes[0]);
    InvalidateTrackOnMap(track, pixel.x, pixel.y);
}

void TellPlugins(const std::string& name, uint32_t time) {
    for (const PluginRecord& plugin : gPluginTable) {
        if (plugin.replayUpdates) CallIfPresent(PLUGIN_EXPORT(plugin, UpdateReplay), name.c_str(), time);
    }
}

void ShowRecord(int track, const HistoryFile& file) {
    TrackActivity& activity = gTrackActivity[track];
    const std::string name = gTracks[track].name;
    const auto fix = file.Read(activity.historyCursor);
    if (!fix) return;
    const bool wasInView = IsPointInMapView(MapPixel(activity.recentFixes[0]));
    const HistoryLeg leg = FindLegTo(file, activity.historyStart, activity.historyCursor);
    activity.replaySpeed = leg.speed;
    MeasureTravelled(track, file, leg);

    InvalidateSymbol(track);
    activity.recentFixes[0] = *fix;
    activity.recentIndex = 0;
    activity.replayLabel = FindReplayLabel(name, fix->time);
    InvalidateSymbol(track);
    if (gReplayDisplayFlags & kJoinFixes) RedrawTracks();  // a leg of any length has changed its colour

    for (const HWND window : {activity.window, activity.window ? gMiniReplayWindow : nullptr, gTrackControlsWindow})
        EnableTransportButtons(window, track);
    OpenReplayWindow(track);
    FillReplayWindow(track, *fix);
    RefreshTrackInfoBox(track);
    if (ChosenComboTrack(gReplayStatusPanel) == track) FillReplayStatus(gReplayStatusPanel, track);
    if (!fix->IsNull()) {
        if (track == gFollowedTrack && wasInView && !IsPointInMapView(MapPixel(*fix)))
            GoAlongTo({fix->latitude, fix->longitude});
        else
            ShowMapPoint(fix->latitude, fix->longitude, MarkedBy::Program);
    }
    TellPlugins(name, fix->time);
}

// Moves by -1, 0 or 1 records. False when the track cannot be replayed at all.
bool Step(int track, int records) {
    if (!IsReplaying(track)) return false;
    const HistoryFile file(gTracks[track].name);
    if (!file) return false;
    TrackActivity& activity = gTrackActivity[track];
    const bool firstShowing = activity.historyCursor < 0;
    ResolveReplaySpan(track, file);
    if (firstShowing) RedrawTracks();
    const int32_t cursor = activity.historyCursor + records * kFixSize;
    if (cursor < activity.historyStart || cursor > activity.historyEnd) return true;
    activity.historyCursor = cursor;
    ShowRecord(track, file);
    return true;
}

void WaitForNextRecord(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const HistoryFile file(gTracks[track].name);
    const auto shown = file.Read(activity.historyCursor), next = file.Read(activity.historyCursor + kFixSize);
    const double seconds = shown && next ? double(next->time) - shown->time : 0;
    const double factor = -activity.speed < 1 ? -activity.speed : std::trunc(-activity.speed);
    SetTimer(gMainWindow, track,
             TruncateInt(std::max(kMillisecondsPerSecond * seconds / factor, kShortestRelativeWait)));
}

void Play(int track) {
    KillTimer(gMainWindow, track);
    if (const double seconds = gTrackActivity[track].speed; seconds > kLeastReplayRate)
        SetTimer(gMainWindow, track, NearestInt(seconds * 1000));
    ReplayTick(track);
}

void JumpTo(int track, int32_t offset) {
    gTrackActivity[track].historyCursor = offset;
    ShowReplayRecord(track);
}

// "Play" and "Stop" stay pressed until another button is used.
void MarkPressedButton(int track, int pressed) {
    const HWND dialog = gTrackActivity[track].window;
    if (!dialog) return;
    for (const HWND window : {dialog, gMiniReplayWindow})
        for (const int button : {kStopButton, kPlayButton})
            if (window) (button == pressed ? MarkFieldModified : ClearFieldMark)(window, button);
}

}  // namespace

bool IsReplaying(int track) {
    return IsTrack(track) && gTracks[track].kind == kHistoryTrack && gTrackActivity[track].IsActive();
}

int ReplaySpanRecords(int track) {
    return (gTrackActivity[track].historyEnd - gTrackActivity[track].historyStart) / kFixSize + 1;
}

void MeasureReplaySpan(int track, const HistoryFile& file) {
    TrackActivity& activity = gTrackActivity[track];
    const HistoryPath path = MeasureHistory(file, activity.historyStart, activity.historyEnd);
    activity.replayTotalDistance = path.metres;
    activity.historyMinLat = path.minLat;
    activity.historyMaxLat = path.maxLat;
    activity.historyMinLon = path.minLon;
    activity.historyMaxLon = path.maxLon;
    activity.measuredSpan = {activity.historyStart, activity.historyEnd};
    activity.measuredCursor = -1;
}

void EnableTransportButtons(HWND window, int track) {
    const TrackActivity& activity = gTrackActivity[track];
    for (const int button : {kRewindButton, kReverseButton})
        EnableDlgItem(window, button, activity.historyCursor > activity.historyStart);
    for (const int button : {kForwardButton, kFastForwardButton})
        EnableDlgItem(window, button, activity.historyCursor < activity.historyEnd);
}

void ReplayStepForward(int track) {
    Step(track, 1);
}

void ReplayStepBack(int track) {
    Step(track, -1);
}

void ShowReplayRecord(int track) {
    RedrawTracks();
    Step(track, 0);
}

void ReplayTick(int track) {
    if (!Step(track, 1) || !IsReplaying(track))
        KillTimer(gMainWindow, track);
    else if (gTrackActivity[track].speed <= -kLeastReplayRate)
        WaitForNextRecord(track);
}

void RunReplayCommand(int track, int button) {
    if (!IsReplaying(track)) return;
    MarkPressedButton(track, button);
    switch (button) {
        case kRewindButton: return JumpTo(track, -1);
        case kReverseButton: return ReplayStepBack(track);
        case kStopButton: KillTimer(gMainWindow, track); return;
        case kPlayButton: return Play(track);
        case kForwardButton: return ReplayStepForward(track);
        case kFastForwardButton: return JumpTo(track, INT32_MAX);
    }
}

void EndReplays() {
    // By reference: one window may take another with it.
    for (HWND* window : {&gMiniReplayWindow, &gTrackReplayDialog, &gReplayStatusPanel, &gReplayWindow})
        if (*window) DestroyWindow(*window);
    if (gMouseTool == RectangleToolProcNc) EndMouseTool();  // nothing is left that an area could limit
    for (int track = 0; track < gTrackCount; ++track) {
        // The replay dialog plays a history without putting it on line, so the cursor counts too.
        const TrackActivity& activity = gTrackActivity[track];
        if (IsReplaying(track) && (activity.IsOnLine() || activity.historyCursor >= 0)) StopTrack(track);
    }
}
