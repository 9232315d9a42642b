// TRACROUTEINFO: how far the program believes a vehicle to be on its route.
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "routes/route_progress.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/unit_windows.h"
#include "tracks/drawing/map_hits.h"

namespace {

constexpr char kWindow[] = "TRACROUTEINFO";
constexpr int kRouteName = 2088, kProgress = 2091, kOnDiagramBox = 1168, kResetButton = 390;

void Open(HWND window, int track) {
    const TrackActivity& activity = gTrackActivity[track];
    const std::pair<int, int64_t> numbers[] = {
        {465, activity.routeDirection},     {1208, activity.routeActive},     {1209, activity.routeSelectAcked},
        {1207, activity.routeSegment[0]},   {2093, activity.routeSegment[1]}, {1058, activity.routeTravelled[0]},
        {2089, activity.routeTravelled[1]},
    };
    for (const auto& [control, value] : numbers) SetDlgItemInt(window, control, value);
    SetDlgItemText(window, kRouteName, activity.routeName);
    SetDlgItemText(window, kProgress, Format("%.2lf", activity.routeProgress));
    CheckDlgButton(window, kOnDiagramBox, activity.lineAssigned);
}

void Reset(HWND window, int track) {
    ResetTrackRouteState(track);
    CloseUnitWindow(window);
}

}  // namespace

void RegisterRouteInfoWindow() {
    RegisterUnitDialog({.name = kWindow, .open = Open, .buttons = {{kResetButton, Reset}}});
    SetCommand(kCmdPickedTrackRoute, [] { RegisteredDialogBox(kWindow, gMainWindow, gContextTrack); });
}
