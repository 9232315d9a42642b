// GPSCTL, the controls of a receiver on a serial port, and GPSTIME, which sets its clock.
#include <ctime>

#include "base/scan.h"
#include "model/formats.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "receivers/tsip.h"
#include "shell/ui/field_helpers.h"
#include "shell/view/main_map.h"
#include "tracks/track_messages.h"
#include "unitcomm/ports/port_table.h"

namespace {

constexpr int kLoadAlmanacButton = 431, kTimeButton = 218, kPositionButton = 407, kReadAlmanacButton = 361;
constexpr int kClockField = 218, kDifferenceField = 264, kClockTimer = 777;
constexpr double kLargestDifference = 24;  // hours

bool TakesCommands(int port) {
    return PortDeviceCode(port) == kDeviceTsip;
}

int64_t LocalSeconds() {
    return int64_t{CurrentUnixTime()} + LocalZoneOffset();
}

// "Sat Dec 06 16:00:00 2025"
std::string ClockText() {
    const std::tm now = ClockParts(LocalSeconds());
    char text[32];
    std::string clock(asctime_r(&now, text), 24);
    if (clock[8] == ' ') clock[8] = '0';
    return clock;
}

void SendTime(HWND dialog, int port) {
    const double hours = NumberInField(dialog, kDifferenceField).value_or(NAN);
    if (!(std::abs(hours) <= kLargestDifference)) {
        SetFocus(GetDlgItem(dialog, kDifferenceField));
        return;
    }
    if (TakesCommands(port)) SendTsipGpsTime(port, uint32_t(LocalSeconds() + int64_t(hours * kSecondsPerHour)));
    EndDialog(dialog, IDOK);
}

INT_PTR GpsTimeDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            SetWindowLong(dialog, DWL_USER, lParam);
            SetDlgItemText(dialog, kDifferenceField, Format("%.2f", -LocalZoneOffset() / double(kSecondsPerHour)));
            SetTimer(dialog, kClockTimer, 1000);
            [[fallthrough]];
        case WM_TIMER: SetDlgItemText(dialog, kClockField, ClockText()); return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) SendTime(dialog, int(GetWindowLong(dialog, DWL_USER)));
            if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
            return TRUE;
        default: return FALSE;
    }
}

void OnCommand(HWND dialog, int id, int port) {
    if (id == IDCANCEL) EndDialog(dialog, id);
    if (id == kTimeButton) DialogBoxParam("GPSTIME", dialog, GpsTimeDialogProc, port);
    if (!TakesCommands(port)) return;
    if (id == kLoadAlmanacButton) LoadTsipAlmanac(dialog, port);
    if (id == kReadAlmanacButton) StartTsipAlmanacRead(dialog, port);
    if (id == kPositionButton) SendTsipInitialPosition(port, gMapCentreLat, gMapCentreLon);
}

INT_PTR GpsControlDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(dialog, DWL_USER, lParam);
    const int track = int(GetWindowLong(dialog, DWL_USER));
    const int port = IsTrack(track) ? gTrackActivity[track].sourcePort : kNoSource;
    switch (message) {
        case WM_INITDIALOG:
            gTrackActivity[track].window = dialog;
            for (const int id : {kLoadAlmanacButton, kReadAlmanacButton})
                EnableDlgItem(dialog, id, TakesCommands(port));
            return TRUE;
        case WM_COMMAND: OnCommand(dialog, LOWORD(wParam), port); return TRUE;
        case kTrackStoppedMessage: return int(wParam) == track && EndDialog(dialog, IDCANCEL);
        case WM_DESTROY:
            if (IsTrack(track) && gTrackActivity[track].window == dialog) gTrackActivity[track].window = nullptr;
            return FALSE;
        default: return FALSE;
    }
}

}  // namespace

void RegisterGpsControl() {
    RegisterDialog("GPSCTL", GpsControlDialogProc);
}
