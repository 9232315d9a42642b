// The window of the diagram: its controls, and the mouse on its rows.
#include "routes/lines/diagram.h"

#include <algorithm>
#include <optional>

#include "base/geo/projection.h"
#include "base/text.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/line_names.h"
#include "model/operator.h"
#include "model/options.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "routes/editor/route_editor.h"
#include "routes/lines/bus_lines.h"
#include "routes/lines/diagram_dialogs.h"
#include "routes/lines/diagram_row.h"
#include "routes/local_clock.h"
#include "routes/register.h"
#include "routes/route_file.h"
#include "routes/route_tools.h"
#include "routes/schedules/route_alerts.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/notes.h"
#include "shell/ui/placement.h"
#include "shell/ui/relay.h"
#include "shell/ui/subclass.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "tracks/drawing/live_tracks.h"
#include "tracks/drawing/map_hits.h"

namespace {

constexpr char kTemplate[] = "SHOWDIAGRAM";
constexpr int kRows = 2053, kLineName = 1713, kClock = 2345;
constexpr int kLines = 1211, kAlerts = 2362, kStopList = 2330, kSchedule = 2055, kManualSchedule = 2056,
              kArrivals = 2084, kPrintStops = 2085, kRestamp = 2333;
constexpr int kReturnOnly = 2283, kBothRails = 2284, kForwardOnly = 2285;
constexpr int kNames = 1168, kNumbers = 1169, kSelectedLineOnly = 466, kRouteOnMap = 467;
constexpr POINT kLeastSize = {300, 140};
constexpr int kClockTimer = 1;

DiagramView gView;
bool gLineFilterOn = false;
std::string gSelectedRoute;  // the text of the field
const BelongsToOperator kOwner{gView, gLineFilterOn, gSelectedRoute};

HWND Rows() {
    return GetDlgItem(gDiagramWindow, kRows);
}

const BusLineRecord* LineOfRow(int row) {
    const LPARAM line = SendMessage(Rows(), LB_GETITEMDATA, row);
    return row >= 0 && line >= 0 && line < std::ssize(gBusLines) ? &gBusLines[line] : nullptr;
}

void TakeSelectedRow() {
    const BusLineRecord* line = LineOfRow(int(SendMessage(Rows(), LB_GETCURSEL)));
    if (!line) return;
    const std::string route = line->NameOf(HasReturnDirection(line->name) ? gView.onlyDirection : kForward);
    SetDlgItemText(gDiagramWindow, kLineName, route);
    const bool drawing = FindDialog("NEWROUTE") != nullptr;  // and a click here must not take that route away
    if (gDiagramRouteOnMap && !drawing) ShowCurrentRoute(RouteFileName(route));
}

void TakeLineName() {
    const std::string text = Trimmed(GetDlgItemText(gDiagramWindow, kLineName));
    gSelectedRoute = text.substr(0, text.find('.'));
    if (gLineFilterOn) RedrawMap();
}

void ShowClock() {
    SetDlgItemText(gDiagramWindow, kClock, ClockText(LocalClockNow()));
}

// So that few lines leave the map in sight.
void FitHeightToRows(HWND dialog) {
    constexpr int kMostRows = 4, kBorder = 4;
    const RECT list = PlaceInParent(Rows());
    const int rows = std::clamp(int(SendMessage(Rows(), LB_GETCOUNT)), 1, kMostRows);
    SetWindowPos(dialog, nullptr, 0, 0, list.right, list.top + rows * kDiagramRowHeight + kBorder,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void OpenDiagram(HWND dialog) {
    gDiagramWindow = dialog;
    CreateDiagramTooltip(dialog);
    gView.arrivalMode = 0;
    gView.names = gDiagramShowNames != 0;
    ShowDlgItem(dialog, kPrintStops, IsRouteOperator());
    CheckDlgButton(dialog, kNames, gView.names);
    CheckDlgButton(dialog, kNumbers, gView.numbers);
    CheckDlgButton(dialog, kSelectedLineOnly, gLineFilterOn);
    CheckDlgButton(dialog, kRouteOnMap, gDiagramRouteOnMap);
    CheckRadioButton(dialog, kReturnOnly, kForwardOnly,
                     gView.onlyDirection == kForward  ? kForwardOnly
                     : gView.onlyDirection == kReturn ? kReturnOnly
                                                      : kBothRails);
    SetDlgItemText(dialog, kLineName, gSelectedRoute);
    SubclassWindow(Rows(), NotifyParentOnClick);
    SubclassWindow(Rows(), NotifyParentOnHover);
    RestoreWindowRect(dialog, gDiagramRect);
    SetTimer(dialog, kClockTimer, 1000);
    ShowClock();
    OpenBusLines();
    if (!IsRectEmpty(&gDiagramRect)) return;
    FitHeightToRows(dialog);
    PlaceOverMap(dialog, MapPlace::TopLeft);
}

// In Hebrew the controls keep to the right edge.
void FitControls(HWND dialog, int width, int height) {
    const HWND rows = GetDlgItem(dialog, kRows);
    const RECT before = PlaceInParent(rows);
    for (const HWND control : ChildWindows(dialog)) {
        if (!gHebrew || control == rows || GetParent(control) != dialog) continue;
        const RECT place = PlaceInParent(control);
        MoveWindow(control, place.left + width - before.right, place.top, RectWidth(place), RectHeight(place));
    }
    MoveWindow(rows, 0, before.top, width, height - before.top);
    InvalidateRect(rows, nullptr, false);
}

std::optional<DiagramItem> ItemAt(POINT point) {
    const int row = int(SendMessage(Rows(), LB_GETTOPINDEX)) + point.y / kDiagramRowHeight;
    const BusLineRecord* line = LineOfRow(row);
    RECT rect{};
    SendMessage(Rows(), LB_GETITEMRECT, row, &rect);
    return line ? FindDiagramItem(*line, gView, rect, point) : std::nullopt;
}

void HandleMouse(int code, LPARAM lParam) {
    const POINT point{int16_t(LOWORD(lParam)), int16_t(HIWORD(lParam))};
    const std::optional<DiagramItem> item = ItemAt(point);
    if (!item) return;
    if (code == kNotifyHover)
        ShowDiagramTooltip({point.x, point.y + PlaceInParent(Rows()).top}, item->tip);
    else if (item->bus >= 0)
        ShowTrackOnMap(item->bus);
    else if (item->place != GeoPoint{})
        ShowMapPoint(item->place.lat, item->place.lon);
}

void ChooseRails(int direction) {
    gView.onlyDirection = direction;
    if (direction != 0) gView.arrivalMode = std::min(gView.arrivalMode, 1);
    TakeSelectedRow();
    RedrawMap();
}

void StoreOption(int32_t& option, bool on) {
    option = on;
    NoteSettingsChanged();
}

void HandleCommand(HWND dialog, int id, int code, LPARAM lParam) {
    const bool checked = IsDlgButtonChecked(dialog, id);
    switch (id) {
        case kRows:
            if (code == LBN_SELCHANGE) TakeSelectedRow();
            if (code == kNotifyHover || code == kNotifyLeftClick || code == kNotifyRightClick)
                HandleMouse(code, lParam);
            return;
        case kLineName:
            if (code == EN_CHANGE) TakeLineName();
            return;
        case kLines: return ShowRouteLinesDialog(dialog);
        case kAlerts: return ShowRouteAlertsDialog(dialog);
        case kStopList:
            return ShowRouteStopList(dialog,
                                     gView.onlyDirection == kReturn ? ReturnLineName(gSelectedRoute) : gSelectedRoute);
        case kSchedule:
        case kManualSchedule: return ShowRouteSchedule(dialog, gSelectedRoute);
        case kPrintStops: return ExportRouteStops();
        case kRestamp: return RestampAllRouteFiles();
        case IDCANCEL: return CloseLineDiagram();

        case kArrivals:
            gView.arrivalMode = (gView.arrivalMode + 1) % (gView.onlyDirection == 0 ? kArrivalModes : 2);
            break;
        case kBothRails: ChooseRails(0); break;
        case kForwardOnly: ChooseRails(kForward); break;
        case kReturnOnly: ChooseRails(kReturn); break;
        case kNames: StoreOption(gDiagramShowNames, gView.names = checked); break;
        case kNumbers: gView.numbers = checked; break;
        case kRouteOnMap:
            StoreOption(gDiagramRouteOnMap, checked);
            TakeSelectedRow();
            break;
        case kSelectedLineOnly:
            gLineFilterOn = checked;
            RedrawMap();
            break;
    }
    RedrawDiagram();
}

void DrawRow(const DRAWITEMSTRUCT& item) {
    if (const BusLineRecord* line = LineOfRow(item.itemID))
        DrawDiagramRow(item.hDC, item.rcItem, *line, gView, item.itemState & ODS_SELECTED);
}

INT_PTR LineDiagramDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: OpenDiagram(dialog); break;
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = kDiagramRowHeight; break;
        case WM_DRAWITEM: DrawRow(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)); break;
        case WM_COMMAND: HandleCommand(dialog, LOWORD(wParam), HIWORD(wParam), lParam); break;
        case WM_GETMINMAXINFO: reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = kLeastSize; break;
        case WM_SIZE: FitControls(dialog, LOWORD(lParam), HIWORD(lParam)); break;
        case WM_TIMER:
            ShowClock();
            RedrawDiagram();
            break;
        case WM_DESTROY:
            GetWindowRect(dialog, &gDiagramRect);
            DestroyDiagramTooltip();
            gDiagramWindow = nullptr;
            if (gLineFilterOn) RedrawMap();
            break;
        default: return FALSE;
    }
    return TRUE;
}

// With both rails, the line's buses of both directions.
bool IsOfOtherLine(int track) {
    if (!gDiagramWindow || !gLineFilterOn) return false;
    const TrackActivity& activity = gTrackActivity[track];
    if (!activity.lineAssigned || gSelectedRoute.empty()) return !activity.lineAssigned;
    return !EqualsNoCase(activity.routeName, gSelectedRoute) &&
           (gView.onlyDirection != 0 || !EqualsNoCase(ForwardLineName(activity.routeName), gSelectedRoute));
}

}  // namespace

void FillDiagramRows() {
    const HWND rows = Rows();
    if (!rows) return;
    const LRESULT top = SendMessage(rows, LB_GETTOPINDEX);
    SendMessage(rows, LB_RESETCONTENT);
    for (int index = 0; index < std::ssize(gBusLines); ++index) {
        const std::string& name = gBusLines[index].name;
        if (gListAllLines || name.find('-', kSubVariantPlace) >= kSubVariantPlace + 3) AddListRow(rows, name, index);
    }
    SendMessage(rows, LB_SETCURSEL, FindRowByData(rows, FindBusLineByName(gSelectedRoute)));
    SendMessage(rows, LB_SETTOPINDEX, top);
    if (gSelectedRoute.empty()) SetDlgItemText(gDiagramWindow, kLineName, GetItemText(rows, 0));
}

void RedrawDiagram() {
    if (gDiagramWindow) InvalidateRect(Rows(), nullptr, false);
}

void RedrawDiagramRow(std::string_view route) {
    if (!gDiagramWindow) return;
    if (const int line = FindBusLineByName(route); line >= 0)
        InvalidateListItem(Rows(), FindRowByData(Rows(), line), false);
}

void SelectDiagramLine(std::string_view route) {
    if (!gDiagramWindow) return;
    SendMessage(Rows(), LB_SETCURSEL, FindRowByData(Rows(), FindBusLineByName(route)));
    TakeSelectedRow();
}

void CloseLineDiagram() {
    DestroyWindow(gDiagramWindow);
}

bool ReopenLineDiagram() {
    if (!gDiagramWindow) return false;
    CloseLineDiagram();
    ShowWindow(CreateDialogParam(kTemplate, gMainWindow, LineDiagramDlgProc), SW_SHOWNA);
    return true;
}

void RegisterLineDiagram() {
    gIsHiddenByLineFilter = IsOfOtherLine;
    RegisterDialog(kTemplate, LineDiagramDlgProc);
}
