// The routes of the bus lines that the map shows, and SHOWALLROUTES, in which they are chosen. The choice is kept in
// "showroutes.txt": for each route the index that its line had, its direction, its colour and the name of the line.
#include <algorithm>
#include <memory>

#include "base/files.h"
#include "base/scan.h"
#include "mapengine/draw/palette.h"
#include "model/bus_lines.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "model/line_names.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "platform/file.h"
#include "routes/list_rows.h"
#include "routes/register.h"
#include "routes/route_drawing.h"
#include "routes/route_file.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/main_window/toggles.h"
#include "shell/ui/colours.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/relay.h"
#include "shell/ui/subclass.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr char kChoiceFile[] = "showroutes.txt", kTemplate[] = "SHOWALLROUTES";
constexpr int kRouteList = 155, kColourList = 2376, kChooseColour = 277, kAllStops = 1168, kApply = 108, kOk = 1020,
              kRestore = 1021;
constexpr int kCloseQuestion = 1410, kQuestionCaption = 1407;
constexpr int kOneWay = -1, kDefaultColour = 46, kArrowSize = 10;

struct ShownRoute {
    int line = 0;
    int direction = kForward;
    int colour = kDefaultColour;  // of the palette
    std::string name = {};        // of the line, which has another index when the lines change
};

uint16_t gSelectedRoutesOn = kOptionOff;
bool gAllRouteStops = false;    // not only those of the diagram
std::vector<ShownRoute> gRows;  // of the open window
const BelongsToOperator kOwner{gAllRouteStops};

// The file outlives the table of lines that it was written for. Older ones name no line.
std::vector<ShownRoute> ReadChoice() {
    std::vector<ShownRoute> routes;
    for (const std::string& line : LinesOf(kChoiceFile)) {
        ShownRoute route;
        const int fields = Scan(line, "%d,%d,%d,%[^\r]", route.line, route.direction, route.colour, route.name);
        if (fields == 4) route.line = FindBusLineByName(route.name);
        if (fields >= 3 && route.line >= 0 && route.line < std::ssize(gBusLines) && route.colour >= 0 &&
            route.colour <= UINT8_MAX &&
            (route.direction == kForward || route.direction == kReturn || route.direction == kOneWay))
            routes.push_back(route);
    }
    return routes;
}

void DrawSelectedRoutes(HDC dc, const RECT&) {
    if (gSelectedRoutesOn != kOptionOn) return;
    for (const ShownRoute& shown : ReadChoice()) {
        const std::string name = gBusLines[shown.line].NameOf(shown.direction);
        const std::shared_ptr<const MeasuredRoute> route = LoadRouteFile(name);
        if (!route || route->points.empty()) continue;
        DrawRouteLine(dc, route->points, PaletteColor(shown.colour), kArrowSize);
        for (const RouteStopRecord& stop : SoundStops(*route))
            if (gAllRouteStops || (stop.pointFlags & kDiagramStop))
                DrawRouteStop(dc, route->points[stop.pointIndex],
                              stop.stopNumber != 0 ? Format("%lu", stop.stopNumber) : "");
        DrawRouteName(dc, route->points[0], FormatLineName(name, true));
    }
}

void FillRows(HWND dialog) {
    const std::vector<ShownRoute> chosen = ReadChoice();
    gRows.clear();
    for (const int list : {kRouteList, kColourList}) SendDlgItemMessage(dialog, list, LB_RESETCONTENT);
    for (int index = 0; index < std::ssize(gBusLines); ++index) {
        const BusLineRecord& line = gBusLines[index];
        for (const int direction : DirectionsOf(line.name)) {
            if (direction == kReturn && line.Direction(kReturn).stops.empty()) continue;
            const ShownRoute row{index, HasReturnDirection(line.name) ? direction : kOneWay, kDefaultColour, line.name};
            const auto before = std::ranges::find_if(chosen, [&](const ShownRoute& route) {
                return route.line == index && route.direction == row.direction;
            });
            gRows.push_back(row);
            if (before != chosen.end()) gRows.back().colour = before->colour;
            const int added = AddListRow(dialog, kRouteList, FormatLineName(line.NameOf(direction), true), index);
            SendDlgItemMessage(dialog, kRouteList, LB_SETSEL, before != chosen.end(), added);
            AddListRow(dialog, kColourList, "", index);
        }
    }
}

void ChooseColour(HWND dialog, int row) {
    if (row < 0 || row >= std::ssize(gRows)) return;
    COLORREF colour = PaletteColor(gRows[row].colour);
    if (!ChooseColor(dialog, &colour, gCustomColours.data()) || row >= std::ssize(gRows)) return;
    gRows[row].colour = NearestPaletteIndex(colour);
    RedrawDlgItem(dialog, kColourList);
}

bool Apply(HWND dialog) {
    std::vector<std::string> lines;
    for (const int row : SelectedIndices(GetDlgItem(dialog, kRouteList)))
        lines.push_back(
            Format("%d,%d,%d,%s", gRows[row].line, gRows[row].direction, gRows[row].colour, gRows[row].name));
    gAllRouteStops = IsDlgButtonChecked(dialog, kAllStops);
    const bool written = WriteTextLines(kChoiceFile, lines);
    if (!written) NoteNotWritten(kChoiceFile);
    RedrawMap();
    return written;
}

void DrawRow(const DRAWITEMSTRUCT& item) {
    if (item.CtlID == kRouteList) return DrawBoldRow(item);
    RECT sample = item.rcItem;
    InflateRect(&sample, -4, -4);
    if (item.itemID >= 0 && item.itemID < std::ssize(gRows))
        FillSolidRect(item.hDC, sample, PaletteColor(gRows[item.itemID].colour));
}

void HandleCommand(HWND dialog, int id, int code) {
    const HWND routes = GetDlgItem(dialog, kRouteList), colours = GetDlgItem(dialog, kColourList);
    if (id == kRouteList || id == kColourList) SyncGroupListTop(GetDlgItem(dialog, id));
    if (id == kColourList && code == LBN_SELCHANGE) ChooseColour(dialog, int(SendMessage(colours, LB_GETCURSEL)));
    if (id == kChooseColour) ChooseColour(dialog, int(SendMessage(routes, LB_GETCARETINDEX)));
    if (id == kApply) Apply(dialog);
    if (id == kRestore) FillRows(dialog);
    if (id == IDCANCEL || (id == kOk && Apply(dialog))) DestroyWindow(dialog);
}

void Open(HWND dialog, LPARAM) {
    for (const int list : {kRouteList, kColourList}) SubclassWindow(GetDlgItem(dialog, list), NotifyParentOnTimer);
    CheckDlgButton(dialog, kAllStops, gAllRouteStops);
    FillRows(dialog);
}

constexpr DLGPROC ShowAllRoutesDlgProc = RowsDialogProc<Open, HandleCommand, 0, DrawRow>;

void SwitchSelectedRoutes() {
    const bool on = ToggleOption(gSelectedRoutesOn, kCmdShowSelectedRoutes);
    EnableCommand(kCmdSelectRoutes, on);
    if (on) {
        RunCommand(kCmdSelectRoutes);
    } else {
        DestroyWindow(FindDialog(kTemplate));
        DeleteFile(kChoiceFile);
    }
    RedrawMap();
}

void ToggleSelectedRoutes() {
    if (gSelectedRoutesOn != kOptionOn ||
        MessageBox(gMainWindow, LoadResString(kCloseQuestion), LoadResString(kQuestionCaption),
                   MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
        SwitchSelectedRoutes();
}

}  // namespace

void RegisterShownRoutes() {
    RegisterDialog(kTemplate, ShowAllRoutesDlgProc);
    SetCommand(kCmdShowSelectedRoutes, ToggleSelectedRoutes);
    SetPaintLayer(Layer::SelectedRoutes, DrawSelectedRoutes);
    WhenOperatorChanges([] {
        if (gSelectedRoutesOn == kOptionOn) SwitchSelectedRoutes();
    });
}
