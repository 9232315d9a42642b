// What a click and a double click on a row of the track list set in motion.
#include <algorithm>

#include "base/scan.h"
#include "gateway/services.h"
#include "integration/plugins/host.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/login_state.h"
#include "model/organisation.h"
#include "model/track_tables.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/windows/chosen_track.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_commands.h"
#include "tracks/drawing/map_hits.h"
#include "tracks/list/list.h"
#include "tracks/list/panel.h"
#include "tracks/register.h"
#include "tracks/replay/replay.h"
#include "tracks/status/status.h"
#include "tracks/track_windows.h"
#include "unitcomm/messages/requests.h"

namespace {

// The Hebrew names of the truck types that carry refrigeration: cold store, cold room, refrigerator, cold rooms.
constexpr std::string_view kRefrigeratedTypes[] = {"\xE1\xE9\xFA \xF7\xE9\xF8\xE5\xF8",
                                                   "\xE7\xE3\xF8 \xF7\xE9\xF8\xE5\xF8", "\xEE\xF7\xF8\xF8",
                                                   "\xE7\xE3\xF8\xE9 \xF7\xE9\xF8\xE5\xF8"};
constexpr char kCoolingWindow[] = "REFHEBAREA";
constexpr int kDirectionsTrackName = 1411;

const NamedId* TruckTypeOf(int track) {
    return FindById(gTruckTypes, gTracks[track].truckTypeId);
}

bool IsRefrigerated(int track) {
    const NamedId* type = TruckTypeOf(track);
    return type && std::ranges::count(kRefrigeratedTypes, type->name) > 0;
}

void AskGatewayAbout(int track, const char* request) {
    SendGatewayCommand(Format("Lupo,%s,%s", request, gTracks[track].name));
}

void TellPlugins(int track) {
    if (!gGatewayLoggedIn) return;
    const std::string name = gTracks[track].name;
    const PluginRecord* dashboard = gDashboardShown ? FindPlugin("Dashboard") : nullptr;
    if (dashboard && dashboard->showControls) dashboard->showControls(name.c_str());
    if (!IsTrack(track) || !gTrackActivity[track].HasFix()) return;
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    SendToPlugins(Format("TrackLastLocation,%s,%ld,%ld", name, fix.latitude, fix.longitude));
}

void ShowCoolingOf(int track) {
    if (TruckTypeOf(track)) DestroyWindow(FindDialog(kCoolingWindow));
    if (!IsRefrigerated(track)) return;
    AskGatewayAbout(track, "CoolSensorsRequest");
    AskGatewayAbout(track, "SensorNamesRequest");
    CreateRegisteredDialog(kCoolingWindow, gMainWindow, track);
    AskGatewayAbout(track, "HumiSensorsRequest");
    RequestUnitPosition(track);
}

// The open windows about one unit turn to the selected one.
void ShowLiveTrackInOpenWindows(int track) {
    if (DestroyWindow(FindDialog("COMDATA"))) CreateRegisteredDialog("COMDATA", gMainWindow, track);
    const HWND settings = FindUnitConfigWindow();  // the operator may be changing those of this unit
    if (settings && TrackOfUnitWindow(settings) != track)
        SendForOperator(track, BlankUnitMessage(kAskConfigurationType));
    if (FindDialog("GPSHELTH")) SendForOperator(track, BlankUnitMessage(kAskGpsHealthType));
    ShowTrackInStatusWindow(track);
    if (gTrackStatusWindow && !gTrackActivity[track].inputsKnown) RequestUnitInputs(track);
    if (gSensorStatusPanel || gReplayStatusPanel) ShowTrackStatusPanel(track);
}

void ShowSelected() {
    const int track = SelectedTrack();
    if (!gHistoryMode && !GetDlgItemText(gTrackControlsWindow, kMessageField).empty()) gAddressee = track;
    TellPlugins(track);
    if (!IsTrack(track)) return;
    SetDlgItemText(FindDialog("ROUTEPLANNINGDISPLAY"), kDirectionsTrackName, gTracks[track].name);
    ShowCoolingOf(track);
    if (gTrackInfoBoxShown) FillTrackInfoBox(track);

    if (gTrackActivity[track].IsOnLine() && gTracks[track].kind == kHistoryTrack) {
        ShowReplayRecord(track);
    } else if (gTrackActivity[track].IsOnLine()) {
        ShowLiveTrackInOpenWindows(track);
    }
    RefreshTrackControlButtons();
}

void OpenSelected() {
    const int track = gSelectedListTrack = SelectedTrack();
    RedrawMap();
    TrackActivity& activity = gTrackActivity[track];
    if (activity.lineState < kOnLine && !activity.lineBlocked) {
        // The unit of a gateway track can be told of its activation only once the gateway serves it.
        if (gTracks[track].kind == kGatewayTrack) activity.sourcePort = kGatewaySource;
        if (gTracks[track].kind != kHistoryTrack && activity.recentIndex > 0) CentreMapOnTrack(track);
        ActivateTrack(track);
        return;
    }
    if (IsRefrigerated(track)) {
        if (!FindDialog(kCoolingWindow)) CreateRegisteredDialog(kCoolingWindow, gMainWindow, track);
        AskGatewayAbout(track, "SensorNamesRequest");
    }
    CentreMapOnTrack(track);
}

}  // namespace

void RegisterTrackSelection() {
    SetStep(PanelStep::ShowSelected, ShowSelected);
    SetStep(PanelStep::OpenSelected, OpenSelected);
    SetStep(PanelStep::CentreOnSelected, [] { CentreMapOnTrack(SelectedTrack()); });
}
