// Filters for edit fields, and the state of buttons.
#include "shell/ui/field_helpers.h"

#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/sound.h"

namespace {

void FilterField(HWND field, bool withPointAndSign) {
    const std::string text = GetWindowText(field);
    const LRESULT selection = SendMessage(field, EM_GETSEL);
    int start = LOWORD(selection), end = HIWORD(selection);

    bool pointAllowed = withPointAndSign, signAllowed = withPointAndSign;
    std::string kept;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if ((c >= '0' && c <= '9') || (c == '.' && std::exchange(pointAllowed, false)) ||
            ((c == '-' || c == '+') && std::exchange(signAllowed, false))) {
            kept += c;
        } else {
            start -= i < LOWORD(selection);
            end -= i < HIWORD(selection);
        }
    }
    if (kept == text) return;
    SetWindowText(field, kept);
    SendMessage(field, EM_SETSEL, start, end);
    MessageBeep();
}

void SetPressedMark(HWND dialog, int id, bool pressed) {
    std::string text = GetDlgItemText(dialog, id);
    if (text.ends_with('*') == pressed) return;
    if (pressed)
        text += '*';
    else
        text.pop_back();
    SetDlgItemText(dialog, id, text);
    RedrawDlgItem(dialog, id);
}

}  // namespace

void FilterNumericField(HWND dialog, int id) {
    FilterField(GetDlgItem(dialog, id), true);
}

void FilterIntegerField(HWND dialog, int id) {
    FilterField(GetDlgItem(dialog, id), false);
}

void UpperCaseComboEdit(HWND dialog, int id) {
    const std::string text = GetDlgItemText(dialog, id), upper = ToUpperCase(text);
    if (upper == text) return;
    const LRESULT selection = SendDlgItemMessage(dialog, id, CB_GETEDITSEL);
    SetDlgItemText(dialog, id, upper);
    SendDlgItemMessage(dialog, id, CB_SETEDITSEL, 0, selection);
}

int GetCheckedRadioId(HWND dialog, int firstId, int lastId) {
    for (HWND button = GetDlgItem(dialog, firstId); button;) {
        const int id = GetDlgCtrlID(button);
        if (SendMessage(button, BM_GETCHECK)) return id;
        button = GetWindow(button, GW_HWNDNEXT);
        if (id == lastId || GetWindowLong(button, GWL_STYLE) & WS_GROUP) break;
    }
    return -1;
}

void MarkFieldModified(HWND dialog, int id) {
    SetPressedMark(dialog, id, true);
}

void ClearFieldMark(HWND dialog, int id) {
    SetPressedMark(dialog, id, false);
}

void RedrawDlgItem(HWND dialog, int id) {
    if (HWND control = GetDlgItem(dialog, id)) InvalidateRect(control, nullptr, true);
}

void RefuseField(HWND dialog, int id, const std::string& text) {
    MessageBox(dialog, text, GetWindowText(dialog), MB_ICONEXCLAMATION);
    SetFocus(GetDlgItem(dialog, id));
    SendDlgItemMessage(dialog, id, EM_SETSEL, 0, -1);
}

void ComplainAboutField(HWND dialog, int field, const std::string& text) {
    MessageBox(dialog, text, GetWindowText(dialog), MB_ICONEXCLAMATION);
    SetFocus(GetDlgItem(dialog, field));
}

std::optional<double> NumberInField(HWND dialog, int id) {
    double number = 0;
    return Scan(GetDlgItemText(dialog, id), "%lf", number) ? std::optional(number) : std::nullopt;
}
