// Finds the track at the marked point, and offers the menus and commands for it.
#include "tracks/drawing/map_hits.h"

#include <cstdlib>
#include <utility>

#include "gateway/services.h"
#include "integration/clients/reports.h"
#include "integration/plugins/host.h"
#include "mapobjects/objects/document.h"
#include "model/language.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/diagram.h"
#include "routes/lines/stop_menu.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/map_view.h"
#include "tracks/controls/panel.h"
#include "tracks/drawing/fixes.h"
#include "tracks/list/list.h"
#include "tracks/register.h"
#include "tracks/setup/action_window.h"
#include "tracks/status/status.h"
#include "tracks/windows.h"
#include "unitcomm/ports/table.h"
#include "unitcommands/texts/message_out.h"

namespace {

constexpr int kHitPixels = 7;

// The texts of the string table.
enum MenuText {
    kNearestText = 1125,
    kControlText = 1126,
    kAutoZoomText = 1128,
    kInfoFileText = 1131,
    kStatusText = 1132,
    kMessagesText = 1133,
    kMoveTrailerText = 1300,
    kPluginMessageText = 1397,
    kGroupMessageText = 1398,
    kByVehicleText = 1417,
    kByBlockText = 1418,
    kByRouteText = 1419,
    kPlannerText = 1421,
    kRouteInfoText = 1422,
};

bool IsHit(int track, TrackFilter filter) {
    const TrackActivity& activity = gTrackActivity[track];
    if (!activity.IsActive() || !activity.HasFix() || !activity.listed) return false;
    if (gTracks[track].kind != kHistoryTrack && IsHiddenByLineFilter(track)) return false;
    if (filter == TrackFilter::OnLine && !activity.IsOnLine()) return false;
    if (filter == TrackFilter::ActiveGateway && gTracks[track].kind != kGatewayTrack) return false;
    return IsAtMarkedPoint(activity.CurrentFix().latitude, activity.CurrentFix().longitude);
}

void AddItem(HMENU menu, int command, const std::string& text) {
    if (GetMenuItemCount(menu) > 0) AppendMenu(menu, MF_SEPARATOR);
    AppendMenu(menu, MF_ENABLED, command, text);
}

void AddItem(HMENU menu, int command, MenuText text) {
    AddItem(menu, command, LoadResString(text));
}

void AddGatewayTrackItems(HMENU menu) {
    AddItem(menu, kCmdPickedTrackStatus, kStatusText);
    if (gOrgMessagingMode) AddItem(menu, kCmdPickedTrackPluginMessage, kPluginMessageText);
    if (!gOrgMessagingMode) AddItem(menu, kCmdPickedTrackMessage, kMessagesText);
    AddItem(menu, kCmdSelectUnitsByArea, kGroupMessageText);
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

// Shows the menu at a pixel of the map, unless it is empty, and destroys it.
bool ShowMenu(HMENU menu, POINT at) {
    const bool filled = GetMenuItemCount(menu) > 0;
    ClientToScreen(gMainWindow, &at);
    if (filled) TrackPopupMenu(menu, TPM_RIGHTBUTTON, at.x, at.y, gMainWindow);
    DestroyMenu(menu);
    return filled;
}

// Of several tracks at one place none is chosen.
void SelectLoneTrackAtMark() {
    const int first = FindTrackAtMark(TrackFilter::OnLine);
    if (first < 0 || first == SelectedTrack()) return;
    for (int track = first + 1; track < gTrackCount; ++track) {
        if (IsHit(track, TrackFilter::OnLine)) return;
    }
    SelectTrackInList(first);
}

void MessageThroughPlugin(int track) {
    const PluginRecord* plugin = FindPlugin("MessagesDll");
    if (plugin && plugin->deliverMessage) plugin->deliverMessage(("SendMessage,1:" + gTracks[track].name).c_str());
}

void SetContextCommand(int command, void (*run)(int track)) {
    SetCommand(command, [run] {
        if (IsTrack(gContextTrack)) run(gContextTrack);
    });
}

// The menu of the track at the marked point, or "Nearest Track". True when a menu was shown.
bool ShowMapContextMenu() {
    const HMENU menu = CreatePopupMenu();
    if (const int track = FindTrackAtMark(TrackFilter::OnLine); track >= 0) {
        gContextTrack = track;
        gTracks[track].kind == kGatewayTrack ? AddGatewayTrackItems(menu) : AddLocalTrackItems(menu, track);
    } else if (gNearestTrackOption && !HasStopMenuAtMark()) {
        AddItem(menu, kCmdNearestUnits, kNearestText);
    }
    return ShowMenu(menu, {gMarkedPointX, gMarkedPointY});
}

// Asks the gateway where the track at the marked point is now. False when there is none.
bool RequestUpdateOfTrackAtMark() {
    const int track = FindTrackAtMark(TrackFilter::ActiveGateway);
    if (track < 0) return false;
    gTrackActivity[track].locateOnNextFix = 1;
    SendGatewayPacket19(track);
    return true;
}

// Asks the database clients about the track at the marked point, or else about the place.
void SendCrystalQueryAtMark() {
    const int track = FindTrackAtMark(TrackFilter::OnLine);
    if (track >= 0) return ReportCrystalTextToDb(track, gMapCentreLat, gMapCentreLon);
    ReportCrystalPlaceToDb(gMapCentreLat, gMapCentreLon);
}

// Makes the open track windows show the track at the marked point.
void SelectTrackAtMarkInPanels() {
    const int track = FindTrackAtMark(TrackFilter::OnLine);
    if (track < 0) return;
    if (gSensorStatusPanel) ShowTrackStatusPanel(track);
    ShowTrackInStatusWindow(track);
}

}  // namespace

bool IsAtMarkedPoint(int latitude, int longitude) {
    return IsDrawnNear(latitude, longitude, {gMarkedPointX, gMarkedPointY}, kHitPixels);
}

int FindTrackAtMark(TrackFilter filter) {
    for (int track = 0; track < gTrackCount; ++track) {
        if (IsHit(track, filter)) return track;
    }
    return -1;
}

void CentreMapOnTrack(int track) {
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SetMapCentre(fix.latitude, fix.longitude);
    RecentreMap(fix.latitude, fix.longitude);
}

void ShowTrackOnMap(int track) {
    if (!IsTrack(track)) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    if (!fix.IsNull()) ShowMapPoint(fix.latitude, fix.longitude);
}

void FollowOnMap(int track) {
    NotifyTrackActionWindow(std::exchange(gFollowedTrack, track));
    NotifyTrackActionWindow(track);
    gFollowsInMiddle ? CentreMapOnTrack(track) : ShowTrackOnMap(track);
}

void ShowTrackPopupMenu(int x, int y) {
    const HMENU menu = CreatePopupMenu();
    AddItem(menu, kCmdUpdateQuery, Translate("Update"));
    AddItem(menu, kCmdNewQuery, Translate("Crystal Query"));
    AddItem(menu, kCmdClearQuery, Translate("Clear Query"));
    if (gNearestTrackOption) AddItem(menu, kCmdNearestUnits, kNearestText);
    ShowMenu(menu, {x, y});
}

void ShowTrailerPopupMenu(int x, int y) {
    const HMENU menu = CreatePopupMenu();
    AddItem(menu, kCmdMoveTrailer, kMoveTrailerText);
    ShowMenu(menu, {x, y});
}

void RegisterMapHits() {
    SetStep(MarkStep::SelectTrack, SelectLoneTrackAtMark);
    SetStep(ClickStep::SelectTrack, SelectTrackAtMarkInPanels);
    SetStep(DoubleClickStep::RequestTrackUpdate, RequestUpdateOfTrackAtMark);
    SetStep(MenuStep::MapMenu, ShowMapContextMenu);

    SetCommand(kCmdUpdateQuery, SendCrystalQueryAtMark);
    SetContextCommand(kCmdPickedTrackInfoFile, [](int track) { OpenObjectDocument(gTracks[track].name); });
    SetContextCommand(kCmdPickedTrackStatus, ShowTrackStatusPanel);
    SetContextCommand(kCmdPickedTrackControl, [](int track) { OpenTrackControl(gMainWindow, track); });
    SetContextCommand(kCmdPickedTrackMessage, OpenMessageOutWindow);
    SetContextCommand(kCmdPickedTrackPluginMessage, MessageThroughPlugin);
    SetContextCommand(kCmdPlannerByVehicle, [](int track) { StartPlanner("vehicle", gTracks[track].name); });
    SetContextCommand(kCmdPlannerByBlock,
                      [](int track) { StartPlanner("block", std::to_string(gTrackActivity[track].listNumber)); });
    SetContextCommand(kCmdPlannerByRoute, [](int track) { StartPlanner("route", gTrackActivity[track].routeName); });
}
