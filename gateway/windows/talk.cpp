// The other operators: GATEWAYTALK talks with all of them, BROADCASTMESSAGE sends some a notice, LOGINS lists who has
// worked at this station.
#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/users.h"
#include "gateway/kept_work.h"
#include "gateway/services.h"
#include "gateway/session.h"
#include "gateway/windows/gateway_windows.h"
#include "model/formats.h"
#include "model/login_state.h"
#include "model/operator.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"
#include "shell/ui/placement.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/traffic_log.h"

namespace {

constexpr char kTalkWindow[] = "GATEWAYTALK";
constexpr int kLog = 221, kTalkField = 1402, kSendButton = 265, kList = 155, kNoticeField = 221;
constexpr int kLongestText = 900;

// A colleague may read it twice when the link is lost soon afterwards, but not miss it.
void SendForCertain(const std::string& text, const std::function<void()>& send) {
    if (!HasWorkToRepeat()) send();  // else it leaves with what waits since a lost link
    KeepUntilProven({.loss = text, .repeat = [=] { SendForCertain(text, send); }});
}

void AddTalkLine(HWND window, const std::string& text) {
    const HWND log = GetDlgItem(window, kLog);
    const char* lineEnd = SendMessage(log, WM_GETTEXTLENGTH) > 0 ? "\r\n" : "";
    AppendLogLine(log, Format("%s%s %s", lineEnd, FormatTimeOfDay(CurrentUnixTime()), text));
}

void Talk(HWND dialog) {
    const std::string text = Trimmed(GetDlgItemText(dialog, kTalkField));
    if (text.empty()) return;
    if (!gGatewayLoggedIn) return RefuseField(dialog, kTalkField, Translate("You are not logged in."));
    const std::string line = gUserName + ": " + text;
    SendForCertain(line, [line] { SendGatewayTextMessage("", kTalkTextKind, line); });
    AddTalkLine(dialog, line);
    SetDlgItemText(dialog, kTalkField, "");
    SetFocus(GetDlgItem(dialog, kTalkField));
}

INT_PTR GatewayTalkDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) SendDlgItemMessage(dialog, kTalkField, EM_LIMITTEXT, kLongestText);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == kSendButton) Talk(dialog);
    if (LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return TRUE;
}

void OpenGatewayTalk() {
    const HWND open = FindDialog(kTalkWindow);
    const HWND window = open ? open : CreateDialogParam(kTalkWindow, gMainWindow, GatewayTalkDialogProc);
    ShowWindow(window, SW_RESTORE);
    SetActiveWindow(window);
}

void Broadcast(HWND dialog) {
    const std::vector<std::string> users = SelectedTexts(GetDlgItem(dialog, kList));
    const std::string text = Trimmed(GetDlgItemText(dialog, kNoticeField));
    if (users.empty()) return RefuseField(dialog, kList, Translate("Choose a user first."));
    if (text.empty()) return RefuseField(dialog, kNoticeField, Translate("Write the text first."));
    if (!gGatewayLoggedIn) return RefuseField(dialog, kNoticeField, Translate("You are not logged in."));
    const std::string notice = gUserName + ": " + text;
    SendForCertain(notice, [=] {
        for (const std::string& user : users)
            SendGatewayTextMessage53(kServerItself, kUserNotificationKind, notice, user);
    });
    EndDialog(dialog, IDOK);
}

INT_PTR BroadcastMessageDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        for (const OrganisationUser& user : ReadOrganisationUsers()) AddListRow(dialog, kList, user.name, 0);
        SendDlgItemMessage(dialog, kNoticeField, EM_LIMITTEXT, kLongestText);
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == IDOK) Broadcast(dialog);
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

// The latest come first.
void FillLogins(HWND dialog) {
    constexpr int kMostRows = 2000;
    const std::vector<std::string> lines = LinesOf(kLoginLog);
    for (auto line = lines.rbegin(); line != lines.rend() && line - lines.rbegin() < kMostRows; ++line) {
        std::string direction, organisation, user, time;
        if (Scan(*line, "Client,Log%[^,], ==> %[^,], %[^,], %[^\r]", direction, organisation, user, time) < 4) continue;
        const bool isLogIn = direction == "InInfo";
        const std::string what = Translate(isLogIn ? "Logged in" : "Logged out");
        AddColumnRow(dialog, kList, Format("%s\t%s\t%s\t%s", time, user, what, organisation));
    }
}

INT_PTR LogInsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    StretchWithColumns(dialog, kList, message, lParam);
    if (message == WM_INITDIALOG) FillLogins(dialog);
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void ShowTalkLine(const std::string& text) {
    const HWND window = FindDialog(kTalkWindow);
    if (!window) return PostMainWindowText(text, MB_ICONINFORMATION);
    BringForward(window);
    AddTalkLine(window, text);
}

void RegisterTalkWindows() {
    SetCommand(kCmdGatewayTalk, OpenGatewayTalk);
    RegisterDialog("BROADCASTMESSAGE", BroadcastMessageDialogProc);
    RegisterDialog("LOGINS", LogInsDialogProc);
}
