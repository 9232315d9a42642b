// The schedule and the stops of one route.
#include <span>

#include "base/files.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "routes/lines/diagram.h"
#include "routes/lines/diagram_dialogs.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "routes/route_file.h"
#include "routes/schedules/schedule_file.h"
#include "shell/ui/list_window.h"
#include "shell/view/file_choosers.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kList = 155, kClearNames = 144, kSendToFile = 1556;

std::string gListedRoute;  // of ROUTESTOPLIST

void DrawRunRow(const DRAWITEMSTRUCT& item) {
    RECT room = BeginRow(item);
    std::string text = GetItemText(item.hwndItem, item.itemID);
    if (const int track = int(item.itemData); IsTrack(track) && gTrackActivity[track].routeActive > 0) {
        const TrackActivity& bus = gTrackActivity[track];
        if (bus.offScheduleFlag == kLate || bus.offScheduleFlag == kEarly)
            text += Format(" (%d)", bus.minutesOffSchedule);
        if (!(item.itemState & ODS_SELECTED)) SetTextColor(item.hDC, ScheduleColour(bus));
    }
    const ScopedObject font(item.hDC, CreateFont(kBoldRowFont, FW_BOLD));
    DrawText(item.hDC, text, -1, &room, RowTextFormat() & ~DT_RTLREADING);
}

// Opens at the first run that is not over.
void FillRuns(HWND dialog, LPARAM param) {
    const std::string& route = *reinterpret_cast<const std::string*>(param);
    SetWindowText(dialog, GetWindowText(dialog) + ' ' + route);
    const std::vector<ScheduledRun> runs = RunsOfRoute(route, gAfcMode ? kUnitScheduleExtension : kScheduleExtension)
                                               .value_or(std::vector<ScheduledRun>());
    AddListRow(dialog, kList, DateText(runs.empty() ? LocalClockNow() : runs[0].day), -1);
    int over = 0;
    for (const ScheduledRun& run : runs) {
        if (run.IsTripEntry()) continue;
        AddListRow(dialog, kList,
                   Format("%s-%s   %s", HourAndMinute(run.Start()), HourAndMinute(run.End()), run.vehicle),
                   FindTrackByName(run.vehicle, kGatewayTrack));
        over += run.IsOver();
    }
    SendDlgItemMessage(dialog, kList, LB_SETTOPINDEX, over);
}

void HandleRunCommand(HWND dialog, int id, int code) {
    if (code == LBN_DBLCLK) ShowAndPollVehicle(int(SelectedListNumber(GetDlgItem(dialog, kList))));
    if (id == IDCANCEL) DestroyWindow(dialog);
}

constexpr DLGPROC RouteScheduleDlgProc = RowsDialogProc<FillRuns, HandleRunCommand, kList, DrawRunRow>;

// Looked up at each use: the lines may have been loaded anew.
std::span<LineStopRecord> ListedStops() {
    LineDirection* way = FindLineDirection(gListedRoute);
    return way ? std::span(way->stops) : std::span<LineStopRecord>();
}

std::string StopRowText(const LineStopRecord& stop, size_t index) {
    return Format(stop.diagramStop ? "%d**: %s - %s" : "%d: %s - %s", index + 1, stop.number, stop.name);
}

void SendStopsToFile() {
    std::vector<std::string> lines;
    for (const LineStopRecord& stop : ListedStops())
        lines.push_back(StopRowText(stop, lines.size()) + "   " + FormatCoordinates(stop.latitude, stop.longitude));
    const std::string path = RouteFileName(gListedRoute, "-stops.txt");  // the editor takes names from "<route>.stp"
    if (lines.empty()) return;
    if (!WriteTextLines(path, lines)) return NoteNotWritten(path);
    ShowWrittenText(path);
}

void HandleStopCommand(HWND dialog, int id, int code) {
    const std::span<LineStopRecord> stops = ListedStops();
    const size_t row = SendDlgItemMessage(dialog, kList, LB_GETCURSEL);
    if (id == kList && row < stops.size() && code == LBN_SELCHANGE) stops[row].flags |= kNamedInDiagram;
    if (id == kClearNames)
        for (LineStopRecord& stop : stops) stop.flags &= ~kNamedInDiagram;
    RedrawDiagramRow(gListedRoute);
    if (id == kList && row < stops.size() && code == LBN_DBLCLK)
        ShowMapPoint(stops[row].latitude, stops[row].longitude);
    if (id == kSendToFile) SendStopsToFile();
    if (id == IDCANCEL) DestroyWindow(dialog);
}

void FillStops(HWND dialog, LPARAM) {
    const std::span<LineStopRecord> stops = ListedStops();
    for (size_t i = 0; i < stops.size(); ++i) AddListRow(dialog, kList, StopRowText(stops[i], i), LPARAM(i));
}

constexpr DLGPROC RouteStopListDlgProc = RowsDialogProc<FillStops, HandleStopCommand, kList>;

}  // namespace

void ShowRouteSchedule(HWND diagram, const std::string& route) {
    DestroyWindow(FindDialog("ROUTESCHEDULE"));
    ShowWindow(CreateDialogParam("ROUTESCHEDULE", diagram, RouteScheduleDlgProc, &route), SW_SHOW);
}

void ShowRouteStopList(HWND diagram, const std::string& route) {
    HWND list = FindDialog("ROUTESTOPLIST");
    if (!list || route != gListedRoute) {
        DestroyWindow(list);
        gListedRoute = route;
        list = CreateDialogParam("ROUTESTOPLIST", diagram, RouteStopListDlgProc);
    }
    ShowWindow(list, SW_SHOW);
}
