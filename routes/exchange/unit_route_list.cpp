// SELECTROUTELIST: several routes to several units.
#include "base/scan.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "routes/exchange/route_load.h"
#include "routes/list_rows.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/air_time.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kTemplate[] = "SELECTROUTELIST";
constexpr int kRoutes = 155, kUnits = 156, kProgress = 181, kSend = 265, kStop = 287, kRefresh = 1595;
constexpr int kFirstHeading = 101;  // of the columns of the progress

std::vector<int> ActiveUnits() {
    std::vector<int> units;
    for (const int track : gTrackNameIndex) {
        const TrackActivity& unit = gTrackActivity[track];
        if (gTracks[track].kind == kGatewayTrack && unit.IsActive() && unit.IsOnLine() && unit.IsInService())
            units.push_back(track);
    }
    return units;
}

std::string ProgressText(int track) {
    const std::vector<RouteSendState>& routes = gTrackActivity[track].routeLoad.routes;
    const auto sum = [&](auto field) {
        size_t total = 0;
        for (const RouteSendState& route : routes) total += route.*field;
        return total;
    };
    using State = RouteSendState;
    return Format("%s\t%d/%d\t%d/%d\t%d/%d\t%d/%d", gTracks[track].name, sum(&State::finished), routes.size(),
                  sum(&State::pointsDone), sum(&State::points), sum(&State::checkPointsDone), sum(&State::stops),
                  sum(&State::stopsDone), sum(&State::stops));
}

void FillProgress(HWND dialog) {
    SendDlgItemMessage(dialog, kProgress, LB_RESETCONTENT);
    for (const int track : ActiveUnits()) AddListRow(dialog, kProgress, ProgressText(track), track);
}

// Each field below its heading.
void DrawProgressRow(const DRAWITEMSTRUCT& item) {
    BeginRow(item);
    int heading = kFirstHeading;
    for (const std::string& field : SplitFields(GetItemText(item.hwndItem, item.itemID), '\t')) {
        RECT column = PlaceInParent(GetDlgItem(GetParent(item.hwndItem), heading++));
        OffsetRect(&column, -PlaceInParent(item.hwndItem).left, 0);
        column.top = item.rcItem.top;
        column.bottom = item.rcItem.bottom;
        DrawText(item.hDC, field, -1, &column, RowTextFormat());
    }
}

void SendRoutes(HWND dialog) {
    const std::vector<std::string> routes = SelectedTexts(GetDlgItem(dialog, kRoutes));
    const std::vector<int> units = SelectedUnits(dialog, kUnits);
    if (routes.empty() || units.empty()) return ShowListRequiredMessage(dialog);
    if (!ConfirmAirTimeCost(AirTimeWarning::SendRegionsOrRoutes) || !IsWindow(dialog)) return;
    for (const int track : units) SendRoutesToUnit(track, routes);
    FillProgress(dialog);
}

void HandleCommand(HWND dialog, int id, int) {
    if (id == kStop)
        for (const int track : ActiveUnits()) StopRouteLoad(track);
    if (id == kStop || id == kRefresh) FillProgress(dialog);
    if (id == kSend) SendRoutes(dialog);
    if (id == IDCANCEL) DestroyWindow(dialog);
}

void FillDialog(HWND dialog, LPARAM) {
    ListRouteFiles(GetDlgItem(dialog, kRoutes), LB_ADDSTRING);
    for (const int track : ActiveUnits()) AddListRow(dialog, kUnits, gTracks[track].name, track);
    FillProgress(dialog);
}

constexpr DLGPROC SelectRouteListDlgProc = RowsDialogProc<FillDialog, HandleCommand, 0, DrawProgressRow>;

}  // namespace

void ShowUnitRouteListDialog(HWND owner) {
    if (ActiveUnits().empty()) return PostIncomingMessage("There are no active ZPU tracks", MB_OK);
    const HWND open = FindDialog(kTemplate);
    ShowWindow(open ? open : CreateDialogParam(kTemplate, owner, SelectRouteListDlgProc), SW_SHOW);
}

void SetUnitRouteListRow(int track) {
    const HWND list = GetDlgItem(FindDialog(kTemplate), kProgress);
    if (const int row = FindRowByData(list, track); row != LB_ERR) ReplaceListItemText(list, row, ProgressText(track));
}
