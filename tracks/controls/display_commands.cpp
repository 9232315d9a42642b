// The buttons that change what the map shows, put tracks on and off line, and steer a replay.
#include "mapobjects/map_places.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/track_tables.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/drawing/radius_circles.h"
#include "tracks/history/reports.h"
#include "tracks/list/list.h"
#include "tracks/register.h"
#include "tracks/replay/replay.h"

namespace {

using enum TrackCommand::Needs;

// The map is made this much wider than the diagonal of a replayed route.
constexpr double kRouteViewFactor = 1.55;

void UseSmallSymbols(bool small) {
    gSmallTrackSymbols = small;
    RedrawMap();
}

void ToggleTrail(int track) {
    gTrackActivity[track].showTrail = !gTrackActivity[track].showTrail;
    RedrawMap();
}

void HideAllTrails(int) {
    for (int track = 0; track < gTrackCount; ++track) {
        if (gTracks[track].kind != kHistoryTrack && gTrackActivity[track].IsActive())
            gTrackActivity[track].showTrail = false;
    }
    RedrawMap();
}

void CloseEvent(int) {
    RemoveRadiusCircle(gSelectedRadiusCircle);
    RefreshTrackControlButtons();
}

void ShowWholeRoute(int track) {
    const TrackActivity& box = gTrackActivity[track];
    // The corners are -1 or 0 until a span has been measured.
    if (box.historyMaxLon <= 0 || box.historyMinLon <= 0) return;
    const double diagonal = GeoDistance(box.historyMaxLat, box.historyMinLon, box.historyMinLat, box.historyMaxLon);
    const GeoPoint middle = MiddleOfBox({box.historyMaxLat, box.historyMinLat, box.historyMaxLon, box.historyMinLon});
    ZoomMapOn(middle, diagonal * kRouteViewFactor);
}

void LimitReplayToArea(int) {
    BeginMouseTool(RectangleToolProcNc, gMainWindow, LoadCursor(IDC_CROSS));
}

void JumpToNearest(int track) {
    JumpToNearestHistoryPoint(track);
    SetupTrackPlayback(gTrackReplayDialog, track);
}

void RegisterMenuCommand(int id, int command) {
    RegisterTrackCommand({id, Nothing, [command](int) { PostCommand(command); }});
}

}  // namespace

void RegisterDisplayCommands() {
    const TrackCommand commands[] = {
        {kActivateButton, Track, ActivateTrack},
        {kDeactivateButton, Track, DeactivateTrack},
        {kActivateAllButton, Nothing, [](int) { ActivateListedTracks(); }},
        {kDeactivateAllButton, Nothing, [](int) { DeactivateListedTracks(); }},

        {kGoToTrackButton, Track, ShowTrackOnMap},
        {kFollowButton, Track, FollowOnMap},
        {kSmallIconsButton, Nothing, [](int) { UseSmallSymbols(true); }},
        {kBigIconsButton, Nothing, [](int) { UseSmallSymbols(false); }},
        {kTrailButton, Track, ToggleTrail},
        {kAllTrailsOffButton, Nothing, HideAllTrails},
        {kCloseEventButton, Nothing, CloseEvent},

        {kReplayHistoryButton, Track, StartReplay},
        {kEndReplayButton, Nothing, [](int) { EndReplayMode(); }},
        {kLimitToAreaButton, Track, LimitReplayToArea},
        {kHistoryDateButton, Track, FindHistoryPointNear},
        {kHistoryRouteButton, Track, ShowWholeRoute},
        {kToNearestButton, Track, JumpToNearest},
        {kTextLogButton, Track, [](int track) { ExportHistoryText(gMainWindow, track); }},
    };
    for (const TrackCommand& command : commands) RegisterTrackCommand(command);

    for (const int id : {kRewindButton, kReverseButton, kStopButton, kPlayButton, kForwardButton, kFastForwardButton}) {
        RegisterTrackCommand({id, Track, [id](int track) { RunReplayCommand(track, id); }});
    }
    RegisterMenuCommand(kAlertsHideShowButton, kCmdHideAlertRegions);
    RegisterMenuCommand(kFindTrackButton, kCmdFindTrackOrDriver);
    RegisterMenuCommand(kRenameTrackButton, kCmdRenameTrack);
}
