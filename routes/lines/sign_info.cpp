// SIGNINFO: the next two buses for the stop at the marked point. Whoever predicts the arrivals writes them into it.
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "routes/lines/stop_menu.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/map_view.h"
#include "tracks/drawing/map_hits.h"
#include "unitcomm/messages/requests.h"

namespace {

constexpr int kLineField = 1713, kStopNumberField = 1714, kStopNameField = 1715, kLog = 221;
constexpr int kFirstBusButton = 2373, kSecondBusButton = 2374, kGoToStopButton = 2375;

std::optional<MarkedStop> gShownStop;

void Open(HWND dialog) {
    gShownStop = FindCurrentRouteStopAtMark();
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

void FitLog(HWND log, int width, int height) {
    const RECT place = PlaceInParent(log);
    MoveWindow(log, place.left, place.top, width - place.left - 1, height - place.top - 1);
}

INT_PTR SignInfoDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: Open(dialog); return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam)); return TRUE;
        case WM_SIZE: FitLog(GetDlgItem(dialog, kLog), LOWORD(lParam), HIWORD(lParam)); return TRUE;
        default: return FALSE;
    }
}

}  // namespace

void RegisterSignInfo() {
    RegisterDialog("SIGNINFO", SignInfoDialogProc);
}
