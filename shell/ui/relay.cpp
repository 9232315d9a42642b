// Turns mouse and scroll messages of a control into notifications for its dialog.
#include "shell/ui/relay.h"

#include <cstdlib>

#include "platform/dialog.h"
#include "shell/ui/notes.h"
#include "shell/ui/subclass.h"

namespace {

constexpr int kTremble = 3;  // pixels; a hand at rest moves less

POINT gRestingAt{};

void Notify(HWND control, int code, LPARAM lParam) {
    SendMessage(GetParent(control), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(control), code), lParam);
}

void HideTooltips() {
    HideRFTooltip();
    HideDiagramTooltip();
}

}  // namespace

LRESULT NotifyParentOnClick(HWND control, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT result = CallSavedWindowProc(control, NotifyParentOnClick, message, wParam, lParam);
    if (message == WM_LBUTTONDOWN) Notify(control, kNotifyLeftClick, lParam);
    if (message == WM_RBUTTONDOWN) Notify(control, kNotifyRightClick, lParam);
    return result;
}

LRESULT NotifyParentOnHover(HWND control, UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    const bool moved = std::abs(point.x - gRestingAt.x) >= kTremble || std::abs(point.y - gRestingAt.y) >= kTremble;
    if (message == WM_MOUSEMOVE && moved) gRestingAt = point;
    if ((message == WM_MOUSEMOVE && moved) || message == WM_MOUSELEAVE) HideTooltips();
    if (message == WM_MOUSEHOVER) Notify(control, kNotifyHover, lParam);
    return CallSavedWindowProc(control, NotifyParentOnHover, message, wParam, lParam);
}

LRESULT NotifyParentOnTimer(HWND control, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_VSCROLL)
        PostMessage(GetParent(control), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(control), kNotifyScroll), control);
    return CallSavedWindowProc(control, NotifyParentOnTimer, message, wParam, lParam);
}

LRESULT RelayButtonUpToParent(HWND control, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT result = CallSavedWindowProc(control, RelayButtonUpToParent, message, wParam, lParam);
    if (message == WM_LBUTTONUP || message == WM_RBUTTONUP || message == WM_MBUTTONUP)
        SendMessage(GetParent(control), WM_PARENTNOTIFY, message, lParam);
    return result;
}
