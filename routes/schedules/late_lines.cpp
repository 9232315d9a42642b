// DIAGRAMROUTELISTEXCEPTIONS and its Hebrew twin.
#include "routes/schedules/late_lines.h"

#include <cmath>

#include "alerts/events/alarm_lists.h"
#include "base/scan.h"
#include "model/formats.h"
#include "model/language.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "routes/exchange/route_messages.h"
#include "routes/list_rows.h"
#include "routes/local_clock.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"

namespace {

constexpr int kList = 155;
constexpr POINT kLeastSize = {100, 100};

void AddLatenessRow(int track, uint32_t time) {
    const TrackActivity& bus = gTrackActivity[track];
    const bool late = bus.offScheduleFlag == kLate && bus.minutesOffSchedule > 0;
    if (!late && (bus.offScheduleFlag != kEarly || bus.minutesOffSchedule >= 0)) return;
    const std::string format =
        Translate(late ? "%s ==> %s Line %s %d minutes Late." : "%s ==> %s Line %s %d minutes Early.");
    AddListRow(
        gLateLinesWindow, kList,
        Format(format, gTracks[track].name, time != 0 ? FormatTimeOfDay(time) : "",
               bus.lateLineText.empty() ? bus.routeName : bus.lateLineText, std::abs(int64_t{bus.minutesOffSchedule})),
        track);
}

void FillList() {
    for (int track = 0; track < gTrackCount; ++track)
        if (IsOnLineForRoutes(track) && gTrackActivity[track].routeActive == 1)
            AddLatenessRow(track, gTrackActivity[track].stateSince);
    for (int track = 0; track < gTrackCount; ++track) {
        const RouteSelectionState& next = gTrackActivity[track].selection;
        if (!IsOnLineForRoutes(track) || gTrackActivity[track].offScheduleFlag == kOnTime || next.firstStopMetres <= 0)
            continue;
        AddListRow(gLateLinesWindow, kList,
                   Format(Translate("%s ==> %s Line %s Far From First Stop %ld meters."), gTracks[track].name,
                          TimeOfDayText(next.firstStopRun.time), next.firstStopRun.route, next.firstStopMetres),
                   track);
    }
}

INT_PTR LateLinesDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gLateLinesWindow = dialog;
            RestoreWindowRect(dialog, gLateLinesRect);
            FillList();
            break;
        case WM_GETMINMAXINFO: reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = kLeastSize; break;
        case WM_SIZE: MoveWindow(GetDlgItem(dialog, kList), 1, 1, LOWORD(lParam) - 2, HIWORD(lParam) - 2); break;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDCANCEL) CloseReadAlarms(dialog);
            if (HIWORD(wParam) == LBN_DBLCLK) ShowAndPollVehicle(int(SelectedListNumber(GetDlgItem(dialog, kList))));
            break;
        case WM_DESTROY:
            GetWindowRect(dialog, &gLateLinesRect);
            gLateLinesWindow = nullptr;
            break;
        default: return FALSE;
    }
    return TRUE;
}

}  // namespace

void ShowLateLines() {
    if (gLateLinesWindow) return;
    BringForward(CreateDialogParam(gHebrew ? "DIAGRAMROUTELISTEXCEPTIONSHEB" : "DIAGRAMROUTELISTEXCEPTIONS",
                                   gMainWindow, LateLinesDlgProc));
}

void UpdateLateLinesRow(int track, uint32_t fixTime, bool changed) {
    if (!gShowLateEarlyWindow || !IsTrack(track)) return;
    const auto row = [=] { return FindRowByData(GetDlgItem(gLateLinesWindow, kList), track); };
    const bool isNew = changed || row() == LB_ERR;
    RemoveLateLinesRows(track);
    if (gTrackActivity[track].offScheduleFlag == kOnTime) return;
    gLateLinesWindow ? AddLatenessRow(track, fixTime) : ShowLateLines();
    if (!isNew) return;
    SendDlgItemMessage(gLateLinesWindow, kList, LB_SETTOPINDEX, row());
    ShowAlarmWindow(gLateLinesWindow, GetItemText(GetDlgItem(gLateLinesWindow, kList), int(row())));
}

void RemoveLateLinesRows(int track) {
    DeleteRowsByData(GetDlgItem(gLateLinesWindow, kList), track);
}
