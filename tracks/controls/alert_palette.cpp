// ALERTSMANAGEMENT: the commands for alert regions as a small window of buttons.
#include "alerts/regions/map.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "shell/main_window/commands.h"
#include "tracks/register.h"

namespace {

constexpr int kShowButton = 1698, kTextShow = 721, kTextHide = 722;

constexpr std::pair<int, int> kCommandOfButton[] = {
    {1691, kCmdOpenAlertFile},       {1692, kCmdNewAlertFile},      {1693, kCmdOpenOtherAlertFile},
    {1699, kCmdNewOtherAlertFolder}, {1694, kCmdNewAlertRegion},    {1695, kCmdEditAlertRegion},
    {1696, kCmdGoToAlertRegion},     {1697, kCmdDeleteAlertAtMark}, {1700, kCmdDeleteAlertByName},
};

void ShowState(HWND palette) {
    SetDlgItemText(palette, kShowButton, LoadResString(gAlertRegionsShown ? kTextHide : kTextShow));
}

INT_PTR AlertsManagementDialogProc(HWND palette, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG || message == WM_ACTIVATE) ShowState(palette);  // the menu hides the regions too
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    if (id == IDCANCEL) DestroyWindow(palette);
    if (id == kShowButton && RunCommand(kCmdHideAlertRegions)) ShowState(palette);
    for (const auto& [button, command] : kCommandOfButton)
        if (button == id) PostCommand(command);
    return TRUE;
}

}  // namespace

void RegisterAlertPalette() {
    RegisterDialog("ALERTSMANAGEMENT", AlertsManagementDialogProc);
}
