// The two sets of ten groups of regions: GROUPSETTINGS names them, ALERTGROUPDISPLAY says which are drawn.
#include "alerts/register.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/view/main_map.h"
#include "shell/windows/unit_windows.h"

namespace {

// The controls of the second set follow those of the first.
constexpr int kFirstNameField = 1403, kFirstShowBox = 1168;
constexpr int kGroupsInSet = 10, kGroups = 2 * kGroupsInSet;
constexpr int kLongestName = 19;

std::string& NameOf(int group) {
    return gAlertGroupNames[group / kGroupsInSet][group % kGroupsInSet];
}

uint8_t& IsShown(int group) {
    return gAlertGroupShown[group / kGroupsInSet][group % kGroupsInSet];
}

void FillShowBoxes(HWND window, int = -1) {
    for (int group = 0; group < kGroups; ++group) {
        std::string caption = Format("%d  ", group % kGroupsInSet + 1);
        for (const char letter : NameOf(group)) caption.append(letter == '&' ? 2 : 1, letter);
        SetDlgItemText(window, kFirstShowBox + group, caption);
        CheckDlgButton(window, kFirstShowBox + group, IsShown(group));
    }
}

bool TakeShowBox(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    const int group = LOWORD(wParam) - kFirstShowBox;
    if (message != WM_COMMAND || group < 0 || group >= kGroups) return false;
    IsShown(group) = IsDlgButtonChecked(window, LOWORD(wParam));
    NoteSettingsChanged();
    RedrawMap();
    return true;
}

void FillNames(HWND window, int) {
    for (int group = 0; group < kGroups; ++group) {
        SendDlgItemMessage(window, kFirstNameField + group, EM_LIMITTEXT, kLongestName);
        SetDlgItemText(window, kFirstNameField + group, NameOf(group));
    }
}

void StoreNames(HWND window, int) {
    for (int group = 0; group < kGroups; ++group)
        NameOf(group) = Trimmed(GetDlgItemText(window, kFirstNameField + group));
    NoteSettingsChanged();
    FillShowBoxes(FindDialog("ALERTGROUPDISPLAY"));
    RedrawMap();
    CloseUnitWindow(window);
}

}  // namespace

// Both close with the log-in, whose settings they show.
void RegisterRegionGroups() {
    using enum UnitDialogScope;
    RegisterUnitDialog({.name = "GROUPSETTINGS", .scope = Fleet, .open = FillNames, .buttons = {{IDOK, StoreNames}}});
    RegisterUnitDialog({.name = "ALERTGROUPDISPLAY", .scope = Fleet, .open = FillShowBoxes, .other = TakeShowBox});
}
