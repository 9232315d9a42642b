// CRYSTALQUERY: asks the database clients what they know around the marked point.
#include "integration/clients/reports.h"
#include "mapobjects/map_places.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/placement.h"
#include "shell/view/main_map.h"

namespace {

constexpr char kTemplate[] = "CRYSTALQUERY";
constexpr int kKindText = 150, kPositionField = 216, kMarkButton = 279, kSendButton = 284, kRadiusCombo = 1003;
constexpr const char* kKinds[] = {"Crystal Query", "Cat Query", "Combined Query", "BorderLine Query"};  // from 1

void FillRadii(HWND combo) {
    const int unit = gDistanceUnit == 'M' ? 1600 : 1000;
    for (const int metres : {100, 250, 500}) AddComboItem(combo, std::to_string(metres) + " Meters", metres);
    for (const int count : {1, 5, 10, 50, 100}) {
        const char* word = gDistanceUnit == 'K' ? " Km" : count == 1 ? " Mile" : " Miles";
        AddComboItem(combo, std::to_string(count) + word, count * unit);
    }
    SendMessage(combo, CB_SETCURSEL, 0);
}

INT_PTR CrystalQueryDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND radii = GetDlgItem(dialog, kRadiusCombo);
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        SetDlgItemText(dialog, kKindText, kKinds[lParam - 1]);
        FillRadii(radii);
        SetFocus(radii);
        PlaceOverMap(dialog, MapPlace::TopRight);
    }
    if (message == WM_INITDIALOG || id == kMarkButton)
        SetDlgItemText(dialog, kPositionField, PositionText(MarkedPoint()));
    if (id == kSendButton) {
        // The mark may have moved since it was shown here.
        const GeoPoint shown = ParsePositionText(GetDlgItemText(dialog, kPositionField)).value_or(MarkedPoint());
        ReportCrystalPointToDb(shown.lat, shown.lon, int(SelectedComboNumber(radii)),
                               int(GetWindowLong(dialog, GWL_USERDATA)));
    }
    if (id == kSendButton || id == IDCANCEL) DestroyWindow(dialog);
    return message == WM_COMMAND;
}

}  // namespace

void RegisterQueryDialog() {
    for (int kind = 1; const int command : {kCmdNewQuery, kCmdNewCatQuery, kCmdNewCombinedQuery}) {
        SetCommand(command, [kind = kind++] {
            DestroyWindow(FindDialog(kTemplate));
            ShowWindow(CreateDialogParam(kTemplate, gMainWindow, CrystalQueryDialogProc, kind), SW_SHOW);
        });
    }
}
