// The small dialogs of the map view: path distance, zoom factor and automatic zoom.
#include "base/geo/projection.h"
#include "base/scan.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/register.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/factor_field.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"

namespace {

// Path distance

constexpr int kResetPath = 366, kLastLeg = 371, kWholePath = 373;

HWND gPathWindow{};
double gPathMetres = 0;
GeoPoint gPathEnd;  // the mark itself does not stay where it was put when it leaves the view

std::string DistanceText(double metres) {
    if (gDistanceUnit == 'K') {
        return metres < 1000 ? Format("%d m.", TruncateInt(metres)) : Format("%.2lf km.", metres / 1000);
    }
    const double miles = metres / kMetresPerScaleMile;
    return miles < 0.1 ? Format("%d feet", TruncateInt(metres * 3.3)) : Format("%.2lf miles", miles);
}

void ShowPath(double leg, double whole) {
    gPathMetres = whole;
    SetDlgItemText(gPathWindow, kLastLeg, DistanceText(leg));
    SetDlgItemText(gPathWindow, kWholePath, DistanceText(whole));
}

INT_PTR PathDistanceDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    switch (message) {
        case WM_INITDIALOG:
            gPathWindow = dialog;
            gPathEnd = {gMapCentreLat, gMapCentreLon};
            ShowPath(0, 0);
            return TRUE;
        case WM_COMMAND:
            if (LOWORD(wParam) == kResetPath) ShowPath(0, 0);
            if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
            return TRUE;
        case WM_DESTROY: gPathWindow = nullptr; return FALSE;
    }
    return FALSE;
}

// Zoom factor

void ShowZoomFactor(HWND dialog) {
    SetDlgItemText(dialog, kFactorField, Format("%.2lf", gZoomFactor));
}

bool StoreZoomFactor(HWND dialog) {
    const double factor = NumberInField(dialog, kFactorField).value_or(0);
    if (factor > 0) gZoomFactor = factor;
    NoteSettingsChanged();
    return true;
}

INT_PTR ZoomFactorDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    return HandleFactorField(dialog, message, wParam, lParam) ||
           OptionDialogProc<ShowZoomFactor, StoreZoomFactor>(dialog, message, wParam, lParam);
}

// Automatic zoom

struct AutoZoomChoice {
    int button;
    int inKilometreMode;  // metres
    int inMileMode;
};

constexpr AutoZoomChoice kAutoZoomChoices[] = {
    {1403, 250, 400}, {1405, 500, 800}, {1426, 1000, 1600}, {1427, 5000, 8000}};
constexpr int kAutoZoomUnit = 1425;

void ShowAutoZoom(HWND dialog) {
    SetDlgItemText(dialog, kAutoZoomUnit, Translate(gDistanceUnit == 'K' ? "(KM)." : "(Miles)."));
    for (const auto& [button, inKilometreMode, inMileMode] : kAutoZoomChoices) {
        CheckDlgButton(dialog, button, gAutoZoomScale == inKilometreMode || gAutoZoomScale == inMileMode);
    }
}

bool StoreAutoZoom(HWND dialog) {
    for (const auto& [button, inKilometreMode, inMileMode] : kAutoZoomChoices) {
        if (IsDlgButtonChecked(dialog, button)) gAutoZoomScale = gDistanceUnit == 'K' ? inKilometreMode : inMileMode;
    }
    return true;
}

}  // namespace

void UpdatePathDistance(int32_t lat, int32_t lon) {
    if (!gPathWindow) return;
    const double leg = GeoDistance(gPathEnd.lat, gPathEnd.lon, lat, lon);
    gPathEnd = {lat, lon};
    ShowPath(leg, gPathMetres + leg);
}

void RegisterViewDialogs() {
    RegisterDialog("PATHDISTANCE", PathDistanceDialogProc);
    RegisterDialog("ZOOMFACTOR", ZoomFactorDialogProc);
    RegisterDialog("AUTOZOMSCALE", OptionDialogProc<ShowAutoZoom, StoreAutoZoom>);
}
