// The windows of the alarms that units raise: EMERGENCYEVENT and WMBEMERGENCY.
#include <vector>

#include "alerts/events/alarm_lists.h"
#include "alerts/events/unit_events.h"
#include "base/scan.h"
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "model/formats.h"
#include "shell/ui/list_window.h"

namespace {

constexpr char kWarningWindow[] = "EMERGENCYEVENT", kEmergencyWindow[] = "WMBEMERGENCY";
constexpr int kShopNumberField = 1411;

struct Emergency {
    uint32_t number = 0;
    std::string trackName;
    std::string shopNumber;
};

std::vector<Emergency> gEmergencies;  // the rows of the open window
uint32_t gLastEmergencyNumber = 0;

INT_PTR EventWarningDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) PaintAlarmHeadline(dialog);
    const INT_PTR handled = HandleAlarmList(dialog, kEventList, GoToPlaceOfRow, message, wParam, lParam);
    if (message == WM_COMMAND && (LOWORD(wParam) == kDeleteButton || LOWORD(wParam) == kEventList))
        ShowSelectedLine(dialog);
    return handled;
}

void ShowShopNumber(HWND dialog) {
    const std::optional<ListRow> row = SelectedRow(dialog, kEventList);
    SetDlgItemText(dialog, kShopNumberField, row ? gEmergencies[row->index].shopNumber : "");
}

INT_PTR UnitEmergencyDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        gEmergencies.clear();
        PaintAlarmHeadline(dialog);
    }
    if (message == WM_COMMAND && wParam == MAKEWPARAM(kEventList, LBN_SELCHANGE)) ShowShopNumber(dialog);
    return HandleAlarmList(dialog, kEventList, GoToPlaceOfRow, message, wParam, lParam);
}

}  // namespace

void AddEventWarning(const std::string& vehicle, const std::string& what, uint32_t time, GeoPoint place,
                     const AlarmSound& sound) {
    const HWND window = AlarmWindow(kWarningWindow, EventWarningDlgProc, MapPlace::BottomRight);
    RaiseAlarm(window, kEventList,
               Format("%s\t%s %s\t%s\t%s", vehicle, FormatDate(TimeOrNow(time)), FormatTimeOfDay(TimeOrNow(time)), what,
                      AlarmPlaceText(place.lat, place.lon)),
               PlaceAsRowData(place.lat, place.lon), sound);
    ShowSelectedLine(window);
}

void ShowUnitEmergencyWindow(const std::string& vehicle, GeoPoint place, uint32_t time) {
    const Emergency emergency{++gLastEmergencyNumber, vehicle, ""};
    const std::string line = Format("%s\t%s %s\t%s", emergency.trackName, FormatDate(time), FormatTimeOfDay(time),
                                    AlarmPlaceText(place.lat, place.lon));
    const HWND window = AlarmWindow(kEmergencyWindow, UnitEmergencyDialogProc, MapPlace::TopLeft);
    gEmergencies.push_back(emergency);
    RaiseAlarm(window, kEventList, line, PlaceAsRowData(place.lat, place.lon), kEmergencySound);
    ShowShopNumber(window);
    BroadcastDbMessage(DbLine("$ShopNumber,%s,%ld", emergency.trackName, emergency.number));
}

bool SetEmergencyShopNumber(const std::string& trackName, uint32_t number, const std::string& shopNumber) {
    const HWND window = FindDialog(kEmergencyWindow);
    for (size_t row = 0; window && row < gEmergencies.size(); ++row) {
        if (gEmergencies[row].number != number || gEmergencies[row].trackName != trackName) continue;
        gEmergencies[row].shopNumber = shopNumber;
        OfferAlarmRow(window, kEventList, int(row));
        ShowShopNumber(window);
    }
    return window != nullptr;
}
