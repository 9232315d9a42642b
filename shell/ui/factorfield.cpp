// A factor in an edit field, with two arrow buttons that step it by quarters while held.
#include "shell/ui/factorfield.h"

#include <algorithm>

#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/scan.h"
#include "shell/ui/winhelp.h"

namespace {

constexpr UINT kRepeatMilliseconds = 250;

bool steppedWhileHeld = false;

void Step(HWND dialog, int button) {
    double factor = 0;
    Scan(GetDlgItemText(dialog, kFactorField), "%lf", factor);
    const int hundredths = static_cast<int>(std::clamp(factor, 0.0, 100.0) * 100 + 0.5);
    const int quarters = button == kFactorUp ? hundredths / 25 + 1 : (hundredths + 24) / 25 - 1;
    SetDlgItemText(dialog, kFactorField, Format("%.2lf", std::clamp(quarters * 25, 110, 999) / 100.0));
    SendDlgItemMessage(dialog, kFactorField, EM_SETSEL, 0, -1);
}

void DrawArrowButton(const DRAWITEMSTRUCT& item) {
    const RECT& box = item.rcItem;
    const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2, tip = item.CtlID == kFactorUp ? -2 : 2;
    const POINT arrow[] = {{x - 4, y - tip}, {x, y + tip}, {x + 4, y - tip}};
    FillSolidRect(item.hDC, box, GetSysColor(item.itemState & ODS_SELECTED ? COLOR_BTNSHADOW : COLOR_WINDOW));
    FrameRect(item.hDC, &box, GetSysColorBrush(COLOR_BTNSHADOW));

    const ScopedDCState state(item.hDC);
    const COLORREF ink = GetSysColor(item.itemState & ODS_DISABLED ? COLOR_GRAYTEXT : COLOR_BTNTEXT);
    const ScopedObject pen(item.hDC, CreatePen(PS_SOLID, 2, ink));
    SetSmoothing(item.hDC, true);
    Polyline(item.hDC, arrow, std::size(arrow));
}

bool IsArrow(WPARAM id) {
    return id == kFactorUp || id == kFactorDown;
}

// A button is drawn whenever it goes down or up; its timer runs in between.
void OnDrawArrow(HWND dialog, const DRAWITEMSTRUCT& item) {
    DrawArrowButton(item);
    if (item.itemState & ODS_SELECTED) {
        SetTimer(dialog, item.CtlID, kRepeatMilliseconds);
    } else {
        KillTimer(dialog, item.CtlID);
    }
}

}  // namespace

bool HandleFactorField(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DRAWITEM && IsArrow(reinterpret_cast<DRAWITEMSTRUCT*>(lParam)->CtlID)) {
        OnDrawArrow(dialog, *reinterpret_cast<DRAWITEMSTRUCT*>(lParam));
    } else if (message == WM_TIMER && IsArrow(wParam)) {
        Step(dialog, static_cast<int>(wParam));
        steppedWhileHeld = true;
    } else if (message == WM_COMMAND && IsArrow(LOWORD(wParam))) {
        if (!steppedWhileHeld) Step(dialog, LOWORD(wParam));
        steppedWhileHeld = false;
    } else if (message == WM_COMMAND && wParam == MAKEWPARAM(kFactorField, EN_CHANGE)) {
        FilterNumericField(dialog, kFactorField);
    } else {
        return false;
    }
    return true;
}
