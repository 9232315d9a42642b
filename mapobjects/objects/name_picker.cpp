// The window that picks a name.
#include "mapobjects/objects/name_picker.h"

#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/list_window.h"

namespace {

constexpr int kNameList = 155;

struct Choice {
    const std::vector<std::string>& names;
    const char* title;
};

INT_PTR ShapeNameDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithList(dialog, kNameList, message, lParam);
    if (message == WM_INITDIALOG) {
        const auto& [names, title] = *reinterpret_cast<const Choice*>(lParam);
        SetWindowText(dialog, Translate(title));
        for (size_t i = 0; i < names.size(); ++i) AddListRow(dialog, kNameList, names[i], LPARAM(i));
        SendDlgItemMessage(dialog, kNameList, LB_SETCURSEL, 0);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, -1);
    if (LOWORD(wParam) == IDOK || wParam == MAKEWPARAM(kNameList, LBN_DBLCLK)) {
        if (const auto row = RequiredRow(dialog, kNameList)) EndDialog(dialog, row->data);
    }
    return TRUE;
}

}  // namespace

std::optional<size_t> PickName(HWND owner, const std::vector<std::string>& names, const char* title) {
    const Choice choice{names, title};
    const INT_PTR picked = DialogBoxParam("SELECTITEMNAME", owner, ShapeNameDlgProc, &choice);
    return picked >= 0 && size_t(picked) < names.size() ? std::optional(size_t(picked)) : std::nullopt;
}
