// ROUTEOPERATION shows the finished runs of a bus line, ROUTESTATUS the vehicles that are on it now.
#include "base/files.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "routes/local_clock.h"
#include "routes/route_progress.h"
#include "shell/ui/list_window.h"
#include "shell/view/main_map.h"
#include "tracks/locations/location_table.h"

namespace {

constexpr int kLineCombo = 1713, kOffRouteButton = 1930;
constexpr int kLeastWidth = 450;

void ListFinishedRuns(HWND list, const std::string& line) {
    for (const std::string& run : LinesOf(TrackFileName(line, ".opr"))) AddListRow(list, run, -1);
}

std::string DateAndTime(uint32_t time) {
    return time == 0 ? "" : FormatDate(time) + ' ' + FormatTimeOfDay(time, true);
}

void ListRunningVehicles(HWND list, const std::string& line) {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind != kGatewayTrack || !activity.IsActive()) continue;
        if (activity.routeName.find('-') != line.size() || !activity.routeName.starts_with(line)) continue;
        const uint32_t departure = activity.routeDepartureTime ? FromLocalClock(activity.routeDepartureTime) : 0;
        const std::string place =
            activity.routeLastTime ? DescribeLocation(activity.routeLastLat, activity.routeLastLon) : "";
        AddListRow(list,
                   Format("%s\t%s\t%s\t%s\t%d\t%s", gTracks[track].name, activity.routeName, DateAndTime(departure),
                          DateAndTime(activity.routeLastTime), activity.minutesOffSchedule, place),
                   track);
    }
}

void TakeOffRoute(HWND dialog) {
    const std::optional<ListRow> row = SelectedRow(dialog, kTableList);
    if (!row || !IsTrack(int(row->data))) return;
    DeleteListRow(dialog, kTableList, row->index);
    TrackActivity& activity = gTrackActivity[row->data];
    EndTrip(activity);
    activity.minutesOffSchedule = 0;
    activity.routeName.clear();
    RedrawMap();
}

template <void ListRows(HWND list, const std::string& line), RECT& Place>
INT_PTR RouteTableDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (HandleTableMessage(dialog, message, wParam, lParam, Place, kLeastWidth)) return TRUE;
    if (message != WM_INITDIALOG && message != WM_COMMAND) return FALSE;
    const HWND combo = GetDlgItem(dialog, kLineCombo), list = GetDlgItem(dialog, kTableList);
    if (message == WM_INITDIALOG) {
        for (const std::string& line : LinesOf("qel.lin")) SendMessage(combo, CB_ADDSTRING, 0, line);
        SendMessage(combo, CB_SETCURSEL, 0);
    } else if (LOWORD(wParam) == kOffRouteButton) {
        TakeOffRoute(dialog);
    } else if (LOWORD(wParam) == kLineCombo && HIWORD(wParam) != CBN_KILLFOCUS) {  // not under the click on a row
        SendMessage(list, LB_RESETCONTENT);
        ListRows(list, GetItemText(combo, int(SendMessage(combo, CB_GETCURSEL))));
    }
    return TRUE;
}

}  // namespace

void RegisterRouteTables() {
    RegisterDialog("ROUTEOPERATION", RouteTableDialogProc<ListFinishedRuns, gRouteOperationRect>);
    RegisterDialog("ROUTESTATUS", RouteTableDialogProc<ListRunningVehicles, gRouteStatusRect>);
}
