// Opens a route, or a schedule, to be looked at.
#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/map_places.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "routes/editor/editor.h"
#include "routes/route_tools.h"
#include "routes/schedules/adherence.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

namespace {

void TakeRoute(const Route& route) {
    gRouteHeader = route.header;
    gRoutePoints = route.points;
    gCheckPoints = SoundStops(route);
    for (CheckPointRecord& check : gCheckPoints) check.radiusZone &= kRadiusMask;  // saving counts the zones
}

}  // namespace

void ShowInTitle(const std::string& text) {
    const std::string title = GetWindowText(gMainWindow), gap(31, ' ');
    SetWindowText(gMainWindow, title.substr(0, title.find(gap)) + (text.empty() ? "" : gap + text));
}

std::string CurrentRouteName() {
    return WithoutExtension(FileNamePart(gCurrentRouteFile));
}

bool ShowCurrentRoute(const std::string& path) {
    const std::optional<Route> route = ReadRouteFile(path);
    if (!route) return false;
    const bool isBoxOpen = gRouteEditorWindow && !IsWindowEnabled(gRouteEditorWindow);
    if (isBoxOpen || !MayDiscardRoute()) return true;
    TakeRoute(*route);
    gCurrentRouteFile = path;
    gRouteEdit = {.loaded = true, .opened = true};
    gRouteShown = true;
    CloseRouteEditor();
    ShowInTitle("Current Route:  " + FileNamePart(path));
    ZoomToRoute();
    return true;
}

void RefreshCurrentRoute() {
    if (gRouteEdit.changed) return;
    if (const std::optional<Route> route = ReadRouteFile(gCurrentRouteFile)) TakeRoute(*route);
    RedrawMap();
}

bool MayDiscardRoute() {
    if (!gRouteEdit.changed) return true;
    const RouteHeld held;
    return MessageBox(gMainWindow, Translate("The route has not been saved. Discard it?"), "",
                      MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES;
}

void ZoomToRoute() {
    if (gRoutePoints.empty()) return;
    ZoomToWay(gRoutePoints);
    ShowMarkCross();
}

void OpenRouteFile() {
    WriteWaitingRoutes(true);
    const std::string path = ChooseFileToOpen(gMainWindow, kRouteFiles);
    if (!path.empty() && !ShowCurrentRoute(path))
        MessageBox(gMainWindow, Format(Translate("%s could not be read"), FileNamePart(path)), "", MB_ICONWARNING);
}

void ShowCurrentSchedule() {
    const std::string path = ChooseFileToOpen(gMainWindow, kScheduleFiles);
    if (path.empty() || !LoadScheduleSetup(path)) return;
    ShowInTitle("Current Schedule:  " + FileNamePart(path));
    EnableCommand(kCmdEndSchedule, true);
    EnableCommand(kCmdCurrentSchedule, false);
    gAdherenceTickCounter = kAdherenceSeconds;
}
