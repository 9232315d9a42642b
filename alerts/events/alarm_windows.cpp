// The windows of the alarms that units raise: EMERGENCYEVENT and WMBEMERGENCY.
#include <vector>

#include "alerts/events/alarm_lists.h"
#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "base/text.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/sound.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"

namespace {

constexpr char kWarningWindow[] = "EMERGENCYEVENT", kEmergencyWindow[] = "WMBEMERGENCY";
constexpr char kEmergencySound[] = "emergency.wav";
constexpr int kShopNumberField = 1411;

struct Emergency {
    uint32_t number = 0;
    std::string trackName;
    std::string shopNumber;
};

std::vector<Emergency> gEmergencies;  // the rows of the open window
uint32_t gLastEmergencyNumber = 0;

bool IsEmergencySounding() {
    return GetSoundLog().looping == kEmergencySound;
}

INT_PTR EventWarningDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(dialog, kEventList, message, lParam);
    if (message == WM_INITDIALOG) PaintAlarmHeadline(dialog);
    if (message != WM_COMMAND) return FALSE;
    if (IsGoTo(wParam, kEventList)) GoToPlaceOfRow(dialog);
    if (LOWORD(wParam) == IDCANCEL) CloseReadAlarms(dialog);
    if (LOWORD(wParam) == kDeleteButton && !DeleteAlarmRow(dialog, kEventList)) CloseAlarmWindow(dialog);
    if (LOWORD(wParam) == kDeleteButton || wParam == MAKEWPARAM(kEventList, LBN_SELCHANGE)) ShowSelectedLine(dialog);
    return TRUE;
}

void ShowShopNumber(HWND dialog) {
    const std::optional<ListRow> row = SelectedRow(dialog, kEventList);
    SetDlgItemText(dialog, kShopNumberField, row ? gEmergencies[row->index].shopNumber : "");
}

INT_PTR UnitEmergencyDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(dialog, kEventList, message, lParam);
    if (message == WM_INITDIALOG) {
        gEmergencies.clear();
        PaintAlarmHeadline(dialog);
    }
    if (message != WM_COMMAND) return FALSE;
    if (IsGoTo(wParam, kEventList)) GoToPlaceOfRow(dialog);
    if (wParam == MAKEWPARAM(kEventList, LBN_SELCHANGE)) ShowShopNumber(dialog);
    if (LOWORD(wParam) == IDCANCEL) CloseReadAlarms(dialog);
    return TRUE;
}

}  // namespace

void SoundAlarm(const std::string& file) {
    if (!gSoundOn || IsEmergencySounding()) return;
    sndPlaySound(file, gPlaySoundOnce ? SND_ASYNC : SND_ASYNC | SND_LOOP);
}

void AddEventWarning(const std::string& vehicle, const std::string& what, uint32_t time, GeoPoint place) {
    const HWND window = AlarmWindow(kWarningWindow, EventWarningDlgProc, MapPlace::BottomRight);
    AddAlarmRow(window, kEventList,
                Format("%s\t%s %s\t%s\t%s", vehicle, FormatDate(TimeOrNow(time)), FormatTimeOfDay(TimeOrNow(time)),
                       what, AlarmPlaceText(place.lat, place.lon)),
                PlaceAsRowData(place.lat, place.lon));
    ShowSelectedLine(window);
    ShowAlarmWindow(window);
}

void ShowUnitEmergencyWindow(int track, int32_t latitude, int32_t longitude, uint32_t time) {
    if (!IsTrack(track)) return;
    const Emergency emergency{++gLastEmergencyNumber, gTracks[track].name, ""};
    const std::string line = Format("%s\t%s %s\t%s", emergency.trackName, FormatDate(time), FormatTimeOfDay(time),
                                    AlarmPlaceText(latitude, longitude));
    const HWND window = AlarmWindow(kEmergencyWindow, UnitEmergencyDialogProc, MapPlace::TopLeft);
    gEmergencies.push_back(emergency);
    AddAlarmRow(window, kEventList, line, PlaceAsRowData(latitude, longitude));
    ShowShopNumber(window);
    ShowAlarmWindow(window);
    BroadcastDbMessage(DbLine("$ShopNumber,%s,%ld", emergency.trackName, emergency.number));
}

bool SetEmergencyShopNumber(const std::string& trackName, uint32_t number, const std::string& shopNumber) {
    const HWND window = FindDialog(kEmergencyWindow);
    for (size_t row = 0; window && row < gEmergencies.size(); ++row) {
        if (gEmergencies[row].number != number || gEmergencies[row].trackName != trackName) continue;
        gEmergencies[row].shopNumber = shopNumber;
        SendDlgItemMessage(window, kEventList, LB_SETCURSEL, row);
        ShowShopNumber(window);
    }
    return window != nullptr;
}
