// ROUTEALERTS: the switches and thresholds of the route alerts.
#include <algorithm>

#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "routes/lines/diagram_dialogs.h"
#include "routes/list_rows.h"
#include "routes/schedules/late_lines.h"
#include "routes/schedules/route_alerts.h"
#include "shell/ui/combo_items.h"

namespace {

constexpr int kLateLines = 1171, kRouteAlerts = 1172, kDepartureAlerts = 1173, kCluster = 1329, kShowLateLines = 2123;

struct Threshold {
    int field;
    int32_t* seconds;
    int unit;   // of the field, in seconds
    int least;  // a smaller number leaves the threshold as it is
};
constexpr Threshold kThresholds[] = {
    {275, &gLateDepartureAlertSeconds, 60, 1}, {276, &gNextTripDelaySeconds, 60, 1}, {281, &gEarlyAlertSeconds, 1, 2}};

void FillDialog(HWND dialog, LPARAM) {
    CheckDlgButton(dialog, kLateLines, gShowLateEarlyWindow);
    CheckDlgButton(dialog, kRouteAlerts, gShowRouteSchedAlerts);
    CheckDlgButton(dialog, kDepartureAlerts, gLateDepartureAlerts);
    for (const Threshold& threshold : kThresholds) {
        SendDlgItemMessage(dialog, threshold.field, EM_LIMITTEXT, 5);
        if (*threshold.seconds >= threshold.unit)
            SetDlgItemInt(dialog, threshold.field, *threshold.seconds / threshold.unit);
    }
    FillClusterCombo(GetDlgItem(dialog, kCluster), gLineClusterFilter);
}

void Save(HWND dialog) {
    gShowRouteSchedAlerts = IsDlgButtonChecked(dialog, kRouteAlerts);
    gLateDepartureAlerts = IsDlgButtonChecked(dialog, kDepartureAlerts);
    if (!gShowRouteSchedAlerts) DestroyWindow(FindDialog("ROUTESCHEDALERT"));
    if (!gLateDepartureAlerts) DestroyWindow(FindDialog("DEPARTUREALERT"));
    for (const Threshold& threshold : kThresholds)
        if (const int number = GetDlgItemInt(dialog, threshold.field); number >= threshold.least)
            *threshold.seconds = std::min(number, 99999) * threshold.unit;
    gLineClusterFilter = int32_t(SelectedComboNumber(GetDlgItem(dialog, kCluster)));
    NoteSettingsChanged();
}

void HandleCommand(HWND dialog, int id, int) {
    if (id == kLateLines) gShowLateEarlyWindow = IsDlgButtonChecked(dialog, kLateLines);
    if (id == kShowLateLines) ShowLateLines();
    if (id == IDOK) Save(dialog);
    if (id == IDOK || id == IDCANCEL) EndDialog(dialog, id);
}

constexpr DLGPROC RouteAlertsDlgProc = RowsDialogProc<FillDialog, HandleCommand>;

}  // namespace

void ShowRouteAlertsDialog(HWND owner) {
    DialogBoxParam("ROUTEALERTS", owner, RouteAlertsDlgProc);
}
