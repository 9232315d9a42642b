// The menus of a right click on the map, and their commands.
#include "tracks/controls/track_menu.h"

#include "base/scan.h"
#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "mapobjects/objects/document.h"
#include "model/bus_lines.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/menu.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/context_menu.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/windows/chosen_track.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"
#include "tracks/register.h"
#include "tracks/status/status.h"
#include "tracks/track_windows.h"
#include "unitcomm/ports/port_table.h"

namespace {

// The texts of the string table.
enum MenuText {
    kNearestText = 1125,
    kControlText = 1126,
    kAutoZoomText = 1128,
    kInfoFileText = 1131,
    kStatusText = 1132,
    kMessagesText = 1133,
    kPluginMessageText = 1397,
    kGroupMessageText = 1398,
    kByVehicleText = 1417,
    kByBlockText = 1418,
    kByRouteText = 1419,
    kPlannerText = 1421,
    kRouteInfoText = 1422,
};

// Null when nobody can send the messages.
const PluginRecord* MessagesPlugin() {
    const PluginRecord* plugin = FindPlugin("MessagesDll");
    return plugin && plugin->deliverMessage ? plugin : nullptr;
}

void AddGatewayTrackItems(HMENU menu) {
    AddItem(menu, kCmdPickedTrackStatus, kStatusText);
    if (gOrgMessagingMode) AddItem(menu, kCmdPickedTrackPluginMessage, kPluginMessageText);
    if (!gOrgMessagingMode) AddItem(menu, kCmdPickedTrackMessage, kMessagesText);
    AddItem(menu, kCmdSelectUnitsByArea, kGroupMessageText);
    for (const int item : {kCmdPickedTrackPluginMessage, kCmdSelectUnitsByArea})
        if (!MessagesPlugin()) EnableMenuItem(menu, item, MF_GRAYED);
    if (gOrgMessagingMode) {
        const HMENU planner = CreatePopupMenu();
        AddItem(planner, kCmdPlannerByVehicle, kByVehicleText);
        AddItem(planner, kCmdPlannerByBlock, kByBlockText);
        AddItem(planner, kCmdPlannerByRoute, kByRouteText);
        AppendMenu(menu, MF_SEPARATOR);
        AppendMenu(menu, MF_POPUP, planner, LoadResString(kPlannerText));
    }
    AddItem(menu, kCmdAutoZoom, kAutoZoomText);
    AddItem(menu, kCmdPickedTrackInfoFile, kInfoFileText);
    if (gBusLineSetupDone) AddItem(menu, kCmdPickedTrackRoute, kRouteInfoText);
}

void AddLocalTrackItems(HMENU menu, int track) {
    const TrackRecord& record = gTracks[track];
    if (record.kind == kGpsTrack && PortDeviceCode(record.port) != kDeviceUnitLine) return;
    AddItem(menu, kCmdPickedTrackStatus, kStatusText);
    if (record.kind == kHistoryTrack || gUserIsAdmin) AddItem(menu, kCmdPickedTrackControl, kControlText);
    if (!HasTrackControl(track)) EnableMenuItem(menu, kCmdPickedTrackControl, MF_GRAYED);
    if (record.kind != kHistoryTrack) AddItem(menu, kCmdPickedTrackMessage, kMessagesText);
    AddItem(menu, kCmdAutoZoom, kAutoZoomText);
    if (gNearestTrackOption) AddItem(menu, kCmdNearestUnits, kNearestText);
    AddItem(menu, kCmdPickedTrackInfoFile, kInfoFileText);
}

void MessageThroughPlugin(int track) {
    if (const PluginRecord* plugin = MessagesPlugin())
        plugin->deliverMessage(("SendMessage,1:" + gTracks[track].name).c_str());
}

void SetContextCommand(int command, void (*run)(int track)) {
    SetCommand(command, [run] {
        if (IsTrack(gContextTrack)) run(gContextTrack);
    });
}

// Names every unit in the main view to the messages plug-in.
void SelectUnitsInRegion() {
    const PluginRecord* plugin = MessagesPlugin();
    if (!plugin) return;
    constexpr int kMargin = 10;
    const GeoPoint southWest = MapPointAt({-kMargin, gViewHeight + kMargin}),
                   northEast = MapPointAt({gViewWidth + kMargin, -kMargin});
    const auto eastOfEdge = [&](int32_t lon) { return WrapLongitude(int64_t{lon} - southWest.lon); };

    int selected = 0;
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& unit = gTrackActivity[track];
        if (gTracks[track].kind == kHistoryTrack || !unit.IsActive() || !unit.listed || !unit.HasFix()) continue;
        const PositionFix fix = unit.CurrentFix();
        if (fix.latitude < southWest.lat || fix.latitude > northEast.lat ||
            eastOfEdge(fix.longitude) > eastOfEdge(northEast.lon))
            continue;
        plugin->deliverMessage(Format("SendMessage,%d:%s", ++selected, gTracks[track].name).c_str());
    }
}

// Asks the database clients about the track at the marked point, or else about the place.
void SendCrystalQueryAtMark() {
    const int track = FindTrackAtMark(TrackFilter::OnLine);
    if (track >= 0) return ReportCrystalTextToDb(track, gMapCentreLat, gMapCentreLon);
    ReportCrystalPlaceToDb(gMapCentreLat, gMapCentreLon);
}

}  // namespace

void ShowTrackInPanels(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].IsOnLine()) return;
    if (gSensorStatusPanel) ShowTrackStatusPanel(track);
    ShowTrackInStatusWindow(track);
}

void SelectTrackAtMarkInPanels() {
    ShowTrackInPanels(FindTrackAtMark(TrackFilter::OnLine));
}

bool RequestUpdateOfTrackAtMark() {
    const int track = FindTrackAtMark(TrackFilter::ActiveGateway);
    if (track < 0) return false;
    LocateOnNextFix(track);
    SendGatewayPacket19(track);
    return true;
}

void SelectLoneTrackAtMark() {
    const int first = FindTrackAtMark(TrackFilter::OnLine);
    if (first >= 0 && first != SelectedTrack() && FindTrackAtMark(TrackFilter::OnLine, first + 1) < 0)
        SelectTrackInList(first);
}

bool ShowNearestTrackMenu() {
    const bool drags = gMouseTool && gMouseTool != MeasureToolProc;  // the press has taken hold of a region
    if (!gNearestTrackOption || drags || FindTrackAtMark(TrackFilter::OnLine) >= 0) return false;
    const HMENU menu = CreatePopupMenu();
    AddItem(menu, kCmdNearestUnits, kNearestText);
    return ShowMenu(menu, {gMarkedPointX, gMarkedPointY});
}

bool ShowTrackMenu() {
    const int track = FindTrackAtMark(TrackFilter::OnLine);
    if (track < 0) return false;
    gContextTrack = track;
    const HMENU menu = CreatePopupMenu();
    gTracks[track].kind == kGatewayTrack ? AddGatewayTrackItems(menu) : AddLocalTrackItems(menu, track);
    return ShowMenu(menu, {gMarkedPointX, gMarkedPointY});
}

void RegisterTrackMenu() {
    SetCommand(kCmdMessageUnitsInView, SelectUnitsInRegion);
    SetCommand(kCmdUpdateQuery, SendCrystalQueryAtMark);
    SetContextCommand(kCmdPickedTrackInfoFile, [](int track) { OpenObjectDocument(gTracks[track].name); });
    SetContextCommand(kCmdPickedTrackStatus, ShowTrackStatusPanel);
    SetContextCommand(kCmdPickedTrackControl, [](int track) { OpenTrackControl(gMainWindow, track); });
    SetContextCommand(kCmdPickedTrackPluginMessage, MessageThroughPlugin);
    SetContextCommand(kCmdPlannerByVehicle, [](int track) { StartPlanner("vehicle", gTracks[track].name); });
    SetContextCommand(kCmdPlannerByBlock,
                      [](int track) { StartPlanner("block", std::to_string(gTrackActivity[track].listNumber)); });
    SetContextCommand(kCmdPlannerByRoute, [](int track) { StartPlanner("route", gTrackActivity[track].routeName); });
}
