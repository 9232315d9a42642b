// The dialog in which the operator logs in to the gateway server.
#include <algorithm>

#include "base/geo/projection.h"
#include "base/text.h"
#include "gateway/login.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/config.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/operator_windows.h"

namespace {

constexpr int kOrganisation = 150;
constexpr int kUser = 1411;
constexpr int kPassword = 192;
constexpr int kSavePassword = 1168;
constexpr int kAddress = 1173;
constexpr int kPort = 1174;
constexpr int kLogo = 294;
constexpr int kProgress = 262;

constexpr UINT kLoginFailedMessage = WM_USER + 1;

struct Field {
    int id;
    int longest;
    std::string NetworkConfigRecord::*text;
};

constexpr Field kFields[] = {
    {kOrganisation, 19, &NetworkConfigRecord::organisation},
    {kUser, 12, &NetworkConfigRecord::user},
    {kPassword, 12, &NetworkConfigRecord::password},
    {kAddress, 29, &NetworkConfigRecord::gatewayHost},
};

std::string gFailure;

void FocusField(HWND dialog, int id) {
    SetFocus(GetDlgItem(dialog, id));
    SendDlgItemMessage(dialog, id, EM_SETSEL, 0, -1);
}

// What the operator must still type comes first; when all is there, Enter is enough.
void FocusFirstEmptyField(HWND dialog) {
    for (const Field& field : kFields)
        if (GetDlgItemText(dialog, field.id).empty()) return FocusField(dialog, field.id);
    SetFocus(GetDlgItem(dialog, IDOK));
}

void Fill(HWND dialog) {
    if (!gNetworkConfig.savePassword) gNetworkConfig.password.clear();
    for (const Field& field : kFields) {
        SendDlgItemMessage(dialog, field.id, EM_LIMITTEXT, field.longest);
        SetDlgItemText(dialog, field.id, gNetworkConfig.*field.text);
    }
    SendDlgItemMessage(dialog, kPort, EM_LIMITTEXT, 5);
    SetDlgItemInt(dialog, kPort, gNetworkConfig.gatewayPort ? gNetworkConfig.gatewayPort : kDefaultGatewayPort);
    CheckDlgButton(dialog, kSavePassword, gNetworkConfig.savePassword);
    FocusFirstEmptyField(dialog);
}

void ShowBusy(HWND dialog, bool busy) {
    for (int id : {kOrganisation, kUser, kPassword, kSavePassword, kAddress, kPort, IDOK})
        EnableDlgItem(dialog, id, !busy);
    ShowDlgItem(dialog, kProgress, busy);
}

void Connect(HWND dialog) {
    const int port = GetDlgItemInt(dialog, kPort);
    if (Trimmed(GetDlgItemText(dialog, kAddress)).empty())
        return RefuseField(dialog, kAddress, "The IPAddress is incorrect");
    if (port < 0 || port > UINT16_MAX) return RefuseField(dialog, kPort, "The Port is incorrect");

    NetworkConfigRecord& config = gNetworkConfig;
    for (const Field& field : kFields) {
        const std::string text = GetDlgItemText(dialog, field.id);
        config.*field.text = field.id == kPassword ? text : Trimmed(text);
    }
    config.gatewayPort = static_cast<uint16_t>(port);
    config.savePassword = IsDlgButtonChecked(dialog, kSavePassword);

    ShowBusy(dialog, true);
    BeginLogin({config.gatewayHost, config.gatewayPort, config.organisation, config.user, config.password},
               [dialog](LoginOutcome outcome, const std::string& text) {
                   gFailure = text;
                   if (outcome == LoginOutcome::Accepted)
                       EndDialog(dialog, IDOK);
                   else
                       PostMessage(dialog, kLoginFailedMessage, outcome == LoginOutcome::Refused ? kPassword : kAddress,
                                   0);
               });
}

void DrawLogo(const DRAWITEMSTRUCT& item) {
    const HBITMAP logo = LoadBitmapFile(Trimmed(gLogoName) + ".bmp");
    const SIZE size = GetBitmapSize(logo);
    if (size.cx == 0 || size.cy == 0) return;
    const RECT& room = item.rcItem;
    const double scale =
        std::min({1.0, double(room.right - room.left) / size.cx, double(room.bottom - room.top) / size.cy});
    const int width = NearestInt(size.cx * scale);
    const int height = NearestInt(size.cy * scale);
    const HDC memory = CreateCompatibleDC(item.hDC);
    SelectObject(memory, logo);
    StretchBlt(item.hDC, (room.left + room.right - width) / 2, (room.top + room.bottom - height) / 2, width, height,
               memory, 0, 0, size.cx, size.cy, SRCCOPY);
    DeleteDC(memory);
    DeleteObject(logo);
}

}  // namespace

INT_PTR GatewayLoginDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG:
            gLoginDialog = dialog;
            KeepForNextOperator(dialog);
            gStartupLogin = 0;
            CancelLogin();  // one that was coming back by itself
            Fill(dialog);
            return false;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK && IsWindowEnabled(GetDlgItem(dialog, IDOK))) Connect(dialog);
            if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
            return true;
        case kLoginFailedMessage:
            ShowBusy(dialog, false);
            RefuseField(dialog, static_cast<int>(wParam), gFailure);
            return true;
        case WM_DRAWITEM:
            if (wParam == kLogo) DrawLogo(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
            return true;
        case WM_DESTROY:
            gLoginDialog = nullptr;
            CancelLogin();
            return false;
        default: return false;
    }
}

void ShowLoginDialog() {
    if (gGatewayLoggedIn || gLoginDialog) return;
    const char* name = gExtendedLogin == kOptionOn ? "LOGINCLIENTEXT"
                       : gLogoName.empty()         ? "LOGINCLIENT"
                                                   : "LOGINCLIENTLOGO";
    DialogBoxParam(name, gMainWindow, GatewayLoginDialogProc);
}
