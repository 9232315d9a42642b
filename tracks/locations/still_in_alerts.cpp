// The rows of the vehicles that stay too long in a region.
#include "tracks/locations/still_in_alerts.h"

#include "alerts/events/alarm_lists.h"
#include "alerts/regions/regions.h"
#include "base/scan.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "shell/main_window/command_windows.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "tracks/locations/location_table.h"
#include "tracks/register.h"
#include "unitcomm/messages/queue.h"

namespace {

constexpr int kLeastWidth = 300;
constexpr uint32_t kSecondsBetweenChecks = 60;

uint32_t gLastCheck = 0;

HWND List() {
    return GetDlgItem(gStillInAlertsWindow, kTableList);
}

int RowOf(int track) {
    return FindRowByData(List(), track);
}

std::string RowText(int track, const LongStay& stay) {
    const PositionFix fix = gTrackActivity[track].CurrentFix();
    return Format("%s\t%s\t%s\t (%02d:%02d)\t%s", gTracks[track].name, EventTimeText(fix.time), stay.region,
                  stay.minutes / 60, stay.minutes % 60, DescribeLocation(fix.latitude, fix.longitude));
}

INT_PTR StillInAlertsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        gStillInAlertsWindow = dialog;
        PlaceOverMap(dialog, MapPlace::Bottom);
    }
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) {
        CloseReadAlarms(dialog);
        return TRUE;
    }
    if (message == WM_DESTROY) gStillInAlertsWindow = nullptr;
    return HandleTableMessage(dialog, message, wParam, lParam, gStillInAlertsRect, kLeastWidth);
}

void ListLongStays() {
    gLastCheck = CurrentUnixTime();
    for (int track = 0; track < gTrackCount; ++track)
        if (gTrackActivity[track].IsActive() && gTracks[track].kind != kHistoryTrack && !IsLinkDown(track))
            ListLongStay(track);
}

}  // namespace

void ListLongStay(int track) {
    const std::optional<LongStay> stay = LongStayOf(track);
    if (!stay) return;
    if (!gStillInAlertsWindow) CreateRegisteredDialog("STILLINALERTS", gMainWindow);
    if (RowOf(track) < 0) RaiseAlarm(gStillInAlertsWindow, kTableList, RowText(track, *stay), track);
}

void RefreshStillInAlertsRow(int track) {
    if (!gStillInAlertsWindow || !AreAlertRegionsOpen()) return;
    const int row = RowOf(track);
    if (row < 0) return;
    if (const std::optional<LongStay> stay = LongStayOf(track))
        SetItemText(List(), row, RowText(track, *stay));
    else if (SendMessage(List(), LB_DELETESTRING, row) == 0)
        DestroyWindow(gStillInAlertsWindow);
}

void RefreshStillInAlertsRows() {
    for (int row = int(SendMessage(List(), LB_GETCOUNT)) - 1; row >= 0; --row)
        RefreshStillInAlertsRow(int(SendMessage(List(), LB_GETITEMDATA, row)));
}

void StillInAlertsDlg() {
    if (CurrentUnixTime() - gLastCheck >= kSecondsBetweenChecks) ListLongStays();
}

void RegisterStillInAlerts() {
    SetCommand(kCmdStillInRegionList, [] {
        OpenCommandWindow(kCmdStillInRegionList);
        ListLongStays();
    });
    RegisterDialog("STILLINALERTS", StillInAlertsDialogProc);
}
