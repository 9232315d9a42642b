// Each function is a list of calls, in an order that matters where a remark says so.
#include "app/events.h"

#include "alerts/events/popups.h"
#include "alerts/regions/editor.h"
#include "alerts/regions/map.h"
#include "alerts/regions/region_commands.h"
#include "alerts/regions/regions.h"
#include "alerts/regions/sets.h"
#include "gateway/link.h"
#include "gateway/login.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/server.h"
#include "integration/companion.h"
#include "mapengine/draw/symbol_library.h"
#include "mapengine/streets/markers.h"
#include "mapobjects/objects/document_files.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/places/labels.h"
#include "mapobjects/places/landmarks.h"
#include "mapobjects/places/tags.h"
#include "mapobjects/points/named_points.h"
#include "mapobjects/points/parked_trailers.h"
#include "mapobjects/symbols/track_symbols.h"
#include "mapobjects/tables/object_tables.h"
#include "model/language.h"
#include "model/options.h"
#include "model/organisation.h"
#include "platform/socket_queue.h"
#include "requests/dde/server.h"
#include "requests/plugins/lifecycle.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/departures.h"
#include "routes/lines/stop_menu.h"
#include "routes/lines/stop_window.h"
#include "routes/route_tasks.h"
#include "routes/route_tools.h"
#include "routes/schedules/adherence.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/notes.h"
#include "shell/ui/placement.h"
#include "shell/ui/port_lamps.h"
#include "shell/view/disc_watch.h"
#include "shell/view/map_sets.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/track_menu.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/history/reports.h"
#include "tracks/link.h"
#include "tracks/list/list.h"
#include "tracks/locations/locations.h"
#include "tracks/locations/still_in_alerts.h"
#include "tracks/replay/replay.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/satellite/station.h"
#include "unitcomm/sub_clients/sub_clients.h"
#include "unitcommands/control_panel/download.h"
#include "unitcommands/dispatch/tickets.h"
#include "unitreports/ip_texts.h"

namespace {

// The texts of the progress window.
enum Text {
    kLoadingShieldsText = 685,
    kLoadingSymbolsText = 686,
    kLoadingLayersText = 687,
    kLoadedText = 690,
    kLoadingMapsText = 699,
};

}  // namespace

void LoadMapData() {
    OpenProgressDialog(gMainWindow);
    ShowProgressPercent(LoadResString(kLoadingMapsText), 0);
    LoadVectorMapList();
    LoadRasterMapList();
    SurveyMapDiscs();

    ShowProgressPercent(LoadResString(kLoadingShieldsText), 10);
    LoadRoadShields();
    LoadStopMark();

    ShowProgressPercent(LoadResString(kLoadingSymbolsText), 20);
    LoadPlaceTags();
    gLandmarks = LoadMapLandmarks("");
    LoadPictureLibraries();

    ShowProgressPercent(LoadResString(kLoadingLayersText), 30);
    OpenObjectDatabases();
    ResetNamedPointsAndMapNotes();
    OpenChosenSet();
    LoadPortSetup();

    ShowProgressPercent(LoadResString(kLoadedText), 100);
    CloseProgressDialog();
}

void FinishStart() {
    ShowTextLabels();
    EnableObjectButtons();
    CheckCommand(kCmdShapeNames, gShapeNamesShown == kOptionOn);
    EnableSignLayerSwitch();
    LoadWinsock();
    OpenAllPorts();
    ReadValidIps();
    LoadPlugins();
    StartCompanion();
    CreateRFTooltip(gMainWindow);
}

void OnTick() {
    RunPeriodicUnitChecks();
    PollSerialPorts();
    RetryApplicationDownload();
    BlinkRadiusEvents();
    RepaintPostponedTracks();
    RepaintEveryMinute();
    BeepWhileAlarmPending();
    BringWaitingForward();

    GatewayTick();
    DbClientsTick();
    RunRouteTasks();
    WriteWaitingRoutes();
    TrackListTick();
    ReportRequestsTick();
    RefreshLocationsOnMinute();
    StillInAlertsDlg();
    PollIpTextUnits();
    PollInMarSatStation();
    GatewayFilesTick();
    for (const SOCKET broken : FlushSocketQueue(kAllSockets)) OnSocket(broken, FD_CLOSE);
    LoginTick();  // behind the rest of the link, for it may ask the operator

    CheckLineDepartures();
    WatchMapDiscs();
    WatchPortLamps(OpenPorts());
}

void OnSecond() {
    RefreshTicketWindow();
    DestroyTrackSpeedWindow();
    DockReplayWindow();  // the notice of a lost link comes and goes
    CountAdherenceSecond();
}

void OnSocket(int socket, int event) {
    socket == gGatewaySocket ? HandleGatewayEvent(event) : HandleSubClientEvent(socket, event);
}

void OnLeftClick() {
    ShowStopInfo();
    SelectTrackAtMarkInPanels();
    SelectRegionAtMark();
    NoteMarkInRegionEditor();
}

bool OnRightClick() {
    return ShowStopInfo() || ShowTrailerPopupMenu() || ShowTrackMenu() || ShowStopPopupMenu() || ShowNearestTrackMenu();
}

void OnDoubleClick() {
    RequestUpdateOfTrackAtMark() || ShowIconInfoAtMark() || ModifySelectedShape() || ConfirmAlertRegionAction();
}

void EditItemAtMark() {
    EditIconAtMark() || EditShapeAtMark() || EditCurrentRegion() || EditTextAtMark();
}

void OnQuit() {
    BroadcastDbMessage("$O\r\n");
    DisconnectCompanionDb();
    RemoveObjectTables();
}

void OnShutdown() {
    WriteWaitingRoutes(true);
    DropReportRequests();
    CloseDbClientsAtExit();
    UnregisterDdeServer();
    CloseAllTracks();
    CloseAllPorts();
    CloseNetwork();
    CloseObjectDatabases();
    CleanUpPlugins();
    FreeBusLines();
    FreeScheduleSetup();
    CloseAlertRegions();
    FreePictureLibraries();
    FreeRoadShields();
    FreeStopMark();
    gStreetSigns.clear();
    SavePlaceTags();
    gLandmarks.clear();
    DestroyNotes();
}
