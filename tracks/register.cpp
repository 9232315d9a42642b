// The rows of the tracks, their replays and their panels in the program's tables.
#include "tracks/register.h"

#include <algorithm>

#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "gateway/kept_work.h"
#include "gateway/server_files.h"
#include "integration/plugins/host.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "model/organisation.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/window.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/command_table.h"
#include "tracks/controls/layout_files.h"
#include "tracks/controls/panel_layout.h"
#include "tracks/controls/track_commands.h"
#include "tracks/controls/track_menu.h"
#include "tracks/drawing/fixes.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/history/history_files.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/locations/areas.h"
#include "tracks/locations/locations.h"
#include "tracks/locations/nearest.h"
#include "tracks/locations/still_in_alerts.h"
#include "tracks/locations/trailers.h"
#include "tracks/replay/replay.h"
#include "tracks/replay/replay_windows.h"
#include "tracks/replay/server_history.h"
#include "tracks/setup/action_window.h"
#include "tracks/setup/server_tracks.h"
#include "tracks/status/status.h"
#include "tracks/track_windows.h"

namespace {

// The buttons that accelerators press: the main window's command has the button's id.
constexpr int kAcceleratedButtons[] = {kActivateButton,        kDeactivateButton,      kTestDemoButton,
                                       kFollowButton,          kStatusButton,          kConfigButton,
                                       kLiveQueryButton,       kMovementControlButton, kGpsHealthButton,
                                       kRoutesAndAlertsButton, kSendLongMessageButton, kGoToTrackButton};

// A key also reaches a button that the layout hides, but a history has no unit to be sent anything.
void PressByKey(int id) {
    const bool fitsView = !gHistoryMode || std::ranges::count(ReplayCommandTable, id, &CommandButton::id) > 0;
    if (fitsView && IsTrackCommandAvailable(id)) RunTrackCommand(id);
}

void ClearTrackPanels() {
    if (gHistoryMode) EndReplayMode();
    gLayoutsChanged = false;
    ClearTrackStatusWindow();
    SetDlgItemText(gTrackControlsWindow, kMessageField.id, "");
    gSelectedListTrack = gContextTrack = -1;
}

void ShowControlsOfUser() {
    if (IsReturnAfterLoss()) return;
    if (gHistoryMode) EndReplayMode();
    gCurrentLayoutFile = LayoutFileOfLevel();
    LayoutTrackControlButtons();
}

void EmptyTrackPanels() {
    FillTrackListFilters();
    ChooseStatusFilter(0);  // the next operator is to see all vehicles
    if (gTrackInfoBoxShown) ToggleTrackInfoBox();
    gCurrentLayoutFile.clear();
    HideTrackControlButtons();
    gTruckTypesLoaded = false;
}

void ShowLinkChange(int track) {
    // A track of the gateway is listed whatever its link; the others only while they are active.
    if (gTracks[track].kind == kGatewayTrack)
        InvalidateTrackList();
    else
        RefillTrackList();
    RefreshTrackControlButtons();
    NotifyTrackActionWindow(track);
}

void ShowMove(int track) {
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    RefreshTrackStatusWindow(track);
    RefreshTrackInfoBox(track);
    RefreshSensorStatusPanel(track);
    RefreshUnitInDialogLists(track, fix.latitude, fix.longitude);
    RefreshNearestUnits();
}

// While the histories are listed, the selection is among them.
void SelectShownTrack(int track) {
    if (gHistoryMode) return;
    if (!SelectTrackInList(track) && IsTrack(track) && gTracks[track].kind == kGatewayTrack)
        PostMainWindowText(Format(Translate("The filters above the list hide %s."), gTracks[track].name),
                           kTransientMessage);
    ShowTrackInPanels(track);
}

void TellWindowsTrackStopped(int track) {
    for (const HWND window : {gSensorStatusPanel, gReplayStatusPanel, gTrackReplayDialog})
        if (window && window != gTrackActivity[track].window) SendMessage(window, kTrackStoppedMessage, track);
    if (const HWND own = gTrackActivity[track].window) SendMessage(own, kTrackStoppedMessage, track);
    CloseUnitWindows(track);
    RefreshTrackStatusWindow(track);
    RefreshUnitInDialogLists(track, 0, 0);
    RefreshNearestUnits();
}

void TellNoMemoryForTrack() {
    constexpr int kTextNoMemoryForTrack = 530;
    PostIncomingMessage(LoadResString(kTextNoMemoryForTrack), kTransientMessage);
}

void TogglePinFollow() {
    gFollowsInMiddle = !gFollowsInMiddle;
    PressToolButton(kToolPinFollow, gFollowsInMiddle);
    if (!IsTrack(gFollowedTrack)) return;
    const PositionFix fix = gTrackActivity[gFollowedTrack].CurrentFix();
    if (!fix.IsNull()) GoAlongTo({fix.latitude, fix.longitude});
}

void RegisterMapAndReplay() {
    SetPaintLayer(Layer::RadiusCircles, [](HDC dc, const RECT&) { DrawRadiusCircles(dc); });
    SetPaintLayer(Layer::TrackHistory, DrawTrackHistory);
    SetPaintLayer(Layer::Tracks, DrawTracksOnMap);
    SetPaintLayer(Layer::ReferenceMapTracks, DrawTracksOnReferenceMap);

    SetCommand(kCmdNearestTrack, ShowNearestTrack);
    SetMessageHandler(kMsgHistoryInRect, [](WPARAM, LPARAM corners) {
        const int track = SelectedTrack();
        const HWND dialog = ChosenComboTrack(gTrackReplayDialog) == track ? gTrackReplayDialog : nullptr;
        if (corners) LimitReplayToArea(dialog, track, *reinterpret_cast<const ToolCorners*>(corners));
    });

    RegisterDialog("HISTORYCLIENTFOUND", ReplayDialogProc);
    RegisterDialog("PLAYBACK", ReplayWindowDlgProc);
    RegisterDialog("MINIREPLAY", MiniReplayDlgProc);
    RegisterDialog("TRACKREPLAY", TrackReplayDlgProc);
    RegisterDialog("REPLAYMODE", ReplaySpeedDlgProc);
    RegisterDialog("REPLAYSTATUS", ReplayStatusDlgProc);
}

void TakeTerritories() {
    ReadTerritories();
    FillTrackListFilters();
    RefillTrackList();
}

void TakeTruckTypes() {
    ReadTruckTypes();
    gTruckTypesLoaded = true;
    FillTrackListFilters();
    RefillTrackList();
    RepeatWork();
    LayoutTrackControlButtons();
    GivePluginsParentWindow();
}

void RegisterPanels() {
    SetStep(PanelStep::EnableButtons, RefreshTrackControlButtons);
    SetStep(PanelStep::EndReplays, EndReplays);
    SetStep(PanelStep::AddHistories, [] { ShowFetchedHistory(""); });
    SetStep(PanelStep::PlaceButtons, LayoutTrackControlButtons);
    SetStep(PanelStep::LayOutPanels, [] { LayoutMapPanels(MiddleOfMap()); });
    SetStep(PanelStep::ListByArea, ListVehiclesByArea);
    SetStep(LoginStep::ShowControls, ShowControlsOfUser);
    SetStep(EndLoginStep::ClearTrackPanels, ClearTrackPanels);
    SetStep(EndLoginStep::DiscardTracks, DiscardGatewayTracks);
    SetStep(EndLoginStep::EmptyPanels, EmptyTrackPanels);
    SetStep(MarkStep::EnableNearPointButtons, EnableNearPointButtons);
    SetStep(RegionStep::RefreshTables, [] {
        if (!AreAlertRegionsOpen()) return;  // they are on their way from the server
        ListVehiclesByArea();
        RefreshTrackStatusWindow(gStatusTrack);
        RefreshStillInAlertsRows();
        ShowTrailer();
    });
    SetStep(AlarmStep::EndReplay, [] {
        if (gHistoryMode) EndReplayMode();
    });
    SetStep(ViewStep::EnableTrackActionButtons, [] { EnableTrackActionButtons(gTrackActionWindow, nullptr); });

    for (const int id : kAcceleratedButtons) SetCommand(id, [id] { PressByKey(id); });
    SetCommandBlock(kCmdGoToTrackBlock, CentreMapOnTrack);
    SetCommandBlock(kCmdTrackStatusBlock, ShowTrackStatusPanel);
    SetCommandBlock(kCmdTrackControlBlock, [](int track) { OpenTrackControl(gTrackControlsWindow, track); });

    SetToolButton(kToolTrackInfo, [] {
        if (gTruckTypesLoaded) ToggleTrackInfoBox();
    });
    SetToolButton(kToolReports, [] {
        if (gGatewayLoggedIn) OpenReportsProgram();
    });
    SetCommand(kCmdStatusPanel, ToggleTrackListWindow);
    SetToolButton(kToolPinFollow, TogglePinFollow);
    SetToolButton(kToolListScrollBar, ToggleTrackListScrollBar);
    SetToolButton(kToolStretchList, ToggleTrackListStretch);
    SetToolButton(kToolLocations, OpenLocationsWindow);
    SetToolButton(kToolAreas, OpenAreasWindow);
    WhenOperatorChanges([] {
        if (gFollowsInMiddle) TogglePinFollow();
        if (gTrackListScrollBarHidden) ToggleTrackListScrollBar();
        if (gTrackListStretched) ToggleTrackListStretch();
    });
    for (const char* file : {"Areas8", "Areas16", "Areas24", "Areas32"}) SetServerFileReader(file, ReloadAreaNames);
    SetServerFileReader("Territor", TakeTerritories);
    SetServerFileReader("Trucktyp", TakeTruckTypes);
    SetServerFileReader(kExclusiveTracksFile, [] {
        if (!gUserIsAdmin) ReadExclusiveTracks();  // an administrator chooses anew
    });
}

}  // namespace

void RegisterTracks() {
    gTrackListener = {.changed = NotifyTrackActionWindow,
                      .linkChanged = ShowLinkChange,
                      .callEnded = CloseTrackHistory,
                      .stopped = TellWindowsTrackStopped,
                      .moved = ShowMove,
                      .regionsChecked = RefreshStillInAlertsRow,
                      .chosen = SelectShownTrack,
                      .discarding = ReleaseHistoryFiles,
                      .outOfMemory = TellNoMemoryForTrack};
    WhenTrackRenamed(MoveFilesOfRenamed);
    RegisterTrackActionWindows();
    RegisterDisplayCommands();
    RegisterTrackMenu();
    RegisterTrackSelection();
    RegisterStillInAlerts();
    RegisterCommStatus();
    RegisterHistoryMaintenance();
    RegisterReportDialogs();
    RegisterTrackSetup();
    RegisterTrackDisplayDialogs();
    RegisterLayoutEditor();
    RegisterLayoutFiles();
    RegisterVehicleWindows();
    RegisterAlertPalette();
    RegisterTrackSetupPackets();
    RegisterUnitActions();
    RegisterNearestUnits();
    RegisterTrailerWindow();
    RegisterMapAndReplay();
    RegisterPanels();
}
