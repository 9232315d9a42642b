// A factor in an edit field, with two arrow buttons that step it while held.
#include "shell/ui/factor_field.h"

#include <algorithm>
#include <utility>

#include "base/scan.h"
#include "platform/dialog.h"
#include "shell/ui/button_drawing.h"
#include "shell/ui/field_helpers.h"

namespace {

constexpr UINT kRepeatMilliseconds = 250;
constexpr char kArrowUpPicture[] = "32753", kArrowDownPicture[] = "32752";

bool gSteppedWhileHeld = false;

void Step(HWND dialog, int button, double (*step)(double, bool)) {
    double factor = 0;
    Scan(GetDlgItemText(dialog, kFactorField), "%lf", factor);
    SetDlgItemText(dialog, kFactorField, Format("%.2lf", step(factor, button == kFactorUp)));
    SendDlgItemMessage(dialog, kFactorField, EM_SETSEL, 0, -1);
}

bool IsArrow(WPARAM id) {
    return id == kFactorUp || id == kFactorDown;
}

// A button is drawn whenever it goes down or up; its timer runs in between.
void OnDrawArrow(HWND dialog, const DRAWITEMSTRUCT& item) {
    static int held = 0;
    DrawBitmapSymbol(item, item.CtlID == kFactorUp ? kArrowUpPicture : kArrowDownPicture);
    if (item.itemState & ODS_SELECTED) {
        if (std::exchange(held, item.CtlID) != item.CtlID)
            gSteppedWhileHeld = false;  // it may have been left while held
        SetTimer(dialog, item.CtlID, kRepeatMilliseconds);
    } else {
        if (held == item.CtlID) held = 0;
        KillTimer(dialog, item.CtlID);
    }
}

}  // namespace

double StepByQuarter(double factor, bool up) {
    const int hundredths = static_cast<int>(std::clamp(factor, 0.0, 100.0) * 100 + 0.5);
    const int quarters = up ? hundredths / 25 + 1 : (hundredths + 24) / 25 - 1;
    return std::clamp(quarters * 25, 110, 999) / 100.0;
}

bool HandleFactorField(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam, double (*step)(double, bool)) {
    if (message == WM_DRAWITEM && IsArrow(reinterpret_cast<DRAWITEMSTRUCT*>(lParam)->CtlID)) {
        OnDrawArrow(dialog, *reinterpret_cast<DRAWITEMSTRUCT*>(lParam));
    } else if (message == WM_TIMER && IsArrow(wParam)) {
        Step(dialog, static_cast<int>(wParam), step);
        gSteppedWhileHeld = true;
    } else if (message == WM_COMMAND && IsArrow(LOWORD(wParam))) {
        if (!gSteppedWhileHeld) Step(dialog, LOWORD(wParam), step);
        gSteppedWhileHeld = false;
    } else if (message == WM_COMMAND && wParam == MAKEWPARAM(kFactorField, EN_CHANGE)) {
        FilterNumericField(dialog, kFactorField);
    } else {
        return false;
    }
    return true;
}
