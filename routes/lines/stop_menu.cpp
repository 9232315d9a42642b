// The menu of a stop.
#include "routes/lines/stop_menu.h"

#include <optional>

#include "model/language.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "routes/editor/route_editor.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "tracks/drawing/map_hits.h"

std::optional<MarkedStop> FindCurrentRouteStopAtMark() {
    const std::string route = CurrentRouteName();
    const LineDirection* way = route.empty() ? nullptr : FindLineDirection(route);
    if (!way) return {};
    for (const LineStopRecord& stop : way->stops)
        if (!stop.number.empty() && IsAtMarkedPoint(stop.latitude, stop.longitude)) return MarkedStop{route, stop};
    return {};
}

bool ShowStopPopupMenu() {
    constexpr int kNearestText = 1125;
    if (!gRouteShown || !gHebrew || !FindCurrentRouteStopAtMark()) return false;
    DestroyWindow(FindDialog("SIGNINFO"));
    const HMENU menu = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, kCmdSignInfo, Translate("Show the stop's arrivals..."));
    if (gNearestTrackOption) AppendMenu(menu, MF_STRING, kCmdNearestUnits, LoadResString(kNearestText));
    POINT place{gMarkedPointX, gMarkedPointY};
    ClientToScreen(gMainWindow, &place);
    TrackPopupMenu(menu, TPM_RIGHTBUTTON, place.x, place.y, gMainWindow);
    DestroyMenu(menu);
    return true;
}
