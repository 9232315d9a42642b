// The menu of a stop of the current route, and SIGNINFO: the next two buses for it. Whoever predicts the arrivals
// writes them into it.
#include "routes/lines/stop_menu.h"

#include <optional>

#include "base/scan.h"
#include "base/text.h"
#include "model/bus_lines.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "routes/editor/route_editor.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/table_rows.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tracks/drawing/map_hits.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr int kLineField = 1713, kStopNumberField = 1714, kStopNameField = 1715, kLog = 221;
constexpr int kFirstBusButton = 2373, kSecondBusButton = 2374, kGoToStopButton = 2375;

struct MarkedStop {
    std::string route;  // the current route's name
    LineStopRecord stop;
};
std::optional<MarkedStop> gShownStop;

// The first numbered stop at the marked point; nothing also when the current route is no bus line.
std::optional<MarkedStop> FindCurrentRouteStopAtMark() {
    const std::string route = CurrentRouteName();
    const LineDirection* way = route.empty() ? nullptr : FindLineDirection(route);
    if (!way) return {};
    for (const LineStopRecord& stop : way->stops)
        if (!stop.number.empty() && IsAtMarkedPoint(stop.latitude, stop.longitude)) return MarkedStop{route, stop};
    return {};
}

void Open(HWND dialog) {
    if (!gShownStop) return;
    SetDlgItemText(dialog, kLineField, gShownStop->route);
    SetDlgItemText(dialog, kStopNumberField, gShownStop->stop.number);
    SetDlgItemText(dialog, kStopNameField, gShownStop->stop.name);
}

void GoToBus(const std::string& name) {
    const int track = FindTrackByName(name, kGatewayTrack);
    if (track < 0 || !gTrackActivity[track].HasFix()) return;
    ShowTrackOnMap(track);
    RequestUnitPosition(track);
}

void OnCommand(HWND dialog, int id) {
    if (id == kFirstBusButton || id == kSecondBusButton) GoToBus(GetDlgItemText(dialog, id));
    if (id == kGoToStopButton && gShownStop) ShowMapPoint(gShownStop->stop.latitude, gShownStop->stop.longitude);
    if (id == IDCANCEL) DestroyWindow(dialog);
}

// Of "<hhmmss>", where the 24th hour stands for no bus.
std::string ShownTime(const std::string& time) {
    return time.size() < 4 || time >= "24" ? "-" : time.substr(0, 2) + ':' + time.substr(2, 2);
}

// "<count>:<stop>,<line>,<destination>,<its second name>,<first bus>,<second bus>,<direction>", as it goes to the
// clients, whose names are in display order.
void DrawArrival(const DRAWITEMSTRUCT& item) {
    std::vector<std::string> fields = SplitFields(GetItemText(item.hwndItem, item.itemID));
    fields.resize(7);
    DrawTableRow(item, {{ConvertToDisplayOrder(fields[1])},
                        {ConvertToDisplayOrder(fields[2]) + ' ' + ConvertToDisplayOrder(fields[3])},
                        {ShownTime(fields[4])},
                        {ShownTime(fields[5])}});
}

INT_PTR SignInfoDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(dialog, kLog, message, lParam);
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam)); return TRUE;
        case WM_DRAWITEM: DrawArrival(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); return TRUE;
        default: return FALSE;
    }
}

}  // namespace

bool ShowStopPopupMenu() {
    constexpr int kNearestText = 1125;
    const auto stop = gRouteShown && gHebrew ? FindCurrentRouteStopAtMark() : std::nullopt;
    if (!stop) return false;
    DestroyWindow(FindDialog("SIGNINFO"));
    gShownStop = stop;  // the mark may move while the menu is open
    const HMENU menu = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, kCmdSignInfo, Translate("Show the stop's arrivals..."));
    if (gNearestTrackOption) AppendMenu(menu, MF_STRING, kCmdNearestUnits, LoadResString(kNearestText));
    POINT place{gMarkedPointX, gMarkedPointY};
    ClientToScreen(gMainWindow, &place);
    TrackPopupMenu(menu, TPM_RIGHTBUTTON, place.x, place.y, gMainWindow);
    DestroyMenu(menu);
    return true;
}

void RegisterSignInfo() {
    RegisterDialog("SIGNINFO", SignInfoDialogProc);
}
