// Opens a route, or a schedule, to be looked at.
#include "base/files.h"
#include "base/scan.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "routes/editor/editor.h"
#include "routes/schedules/adherence.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/file_choosers.h"
#include "shell/view/map_view.h"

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
    if (!MayDiscardRoute()) return true;
    gRouteHeader = route->header;
    gRoutePoints = route->points;
    gCheckPoints = CheckPointsOfRoute(*route);
    gCurrentRouteFile = path;
    gRouteEdit = {.loaded = true, .opened = true};
    gRouteShown = true;
    CloseRouteEditor();
    ShowInTitle("Current Route:  " + FileNamePart(path));
    ZoomToRoute();
    return true;
}

bool MayDiscardRoute() {
    if (!gRouteEdit.changed) return true;
    const RouteHeld held;
    return MessageBox(gMainWindow, Translate("The route has not been saved. Discard it?"), "",
                      MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES;
}

void ZoomToRoute() {
    if (gRoutePoints.empty()) return;
    // Longitudes count from the first point's, for a route that crosses longitude 0.
    const int32_t origin = gRoutePoints[0].lon;
    int32_t south = INT32_MAX, north = INT32_MIN, west = 0, east = 0;
    for (const RoutePoint point : gRoutePoints) {
        south = std::min(south, point.lat);
        north = std::max(north, point.lat);
        west = std::min(west, LongitudeDifference(origin, point.lon));
        east = std::max(east, LongitudeDifference(origin, point.lon));
    }
    const GeoPoint centre{int32_t((int64_t{south} + north) / 2), WrapLongitude(int64_t{origin} + (west + east) / 2)};
    SetMapCentre(centre.lat, centre.lon);
    ZoomMapTo(std::max(1.2 * GeoDistance(south, west, south, east), 2 * GeoDistance(south, 0, north, 0)));
    ShowMarkedPlace();
}

void OpenRouteFile() {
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
