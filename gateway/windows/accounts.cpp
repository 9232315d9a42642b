// NEWPASSWORD for everybody; ACCOUNTS and USERTLBS, the users and their button layouts, for administrators.
#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/exchange.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/files/users.h"
#include "gateway/kept_work.h"
#include "gateway/packets.h"
#include "gateway/server_files.h"
#include "gateway/session.h"
#include "gateway/windows/gateway_windows.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "model/operator.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/list_window.h"
#include "shell/ui/long_work.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kPasswordEdit = 192, kNewPasswordEdit = 193, kRepeatedPasswordEdit = 194, kResultText = 262;
constexpr int kUserCombo = 1411, kLevelEdit = 1409, kAddButton = 278, kDeleteButton = 1529, kLayoutsButton = 183;
constexpr int kUserList = 155, kLayoutList = 156;
constexpr size_t kLongestLoginText = 12;  // what the log-in dialog takes for a user's name and for his password
constexpr UINT kAnswerMs = 30000;
constexpr UINT kDeselectUserMessage = 883;  // wParam: his name

std::optional<std::string> gPasswordAskedFor;  // until the server has answered

// The next log-in that the program makes by itself needs it.
void TakeOwnPassword(const std::string& password) {
    gGatewayIdentity.password = gUserPassword = gNetworkConfig.password = password;
    SaveNetworkConfig();
}

void AwaitAnswer(HWND dialog, bool waiting) {
    EnableDlgItem(dialog, IDOK, !waiting);
    waiting ? SetTimer(dialog, 0, kAnswerMs) : KillTimer(dialog, 0);
}

void KeepUntilAnswered(const std::string& password, const std::string& packet) {
    KeepUntilProven({.repeat = [=] {
        if (gPasswordAskedFor == password && SendPacket(packet)) KeepUntilAnswered(password, packet);
    }});
}

void AskForNewPassword(HWND dialog) {
    const std::string password = GetDlgItemText(dialog, kNewPasswordEdit);
    if (password.empty()) return RefuseField(dialog, kNewPasswordEdit, Translate("Enter a password."));
    if (password != GetDlgItemText(dialog, kRepeatedPasswordEdit))
        return RefuseField(dialog, kRepeatedPasswordEdit, Translate("The two new passwords are not the same."));
    ByteWriter body;
    body.Text(GetDlgItemText(dialog, kPasswordEdit), kPasswordField).Text(password, kPasswordField);
    const std::string packet = Packet(PacketType::NewPassword, body);
    if (!gGatewayLoggedIn || !SendPacket(packet)) return RefuseField(dialog, IDOK, Translate("You are not logged in."));
    gPasswordAskedFor = password;
    KeepUntilAnswered(password, packet);
    AwaitAnswer(dialog, true);
}

void TakePasswordAskedFor() {
    EndDialog(FindDialog("NEWPASSWORD"), IDOK);
    TakeOwnPassword(*std::exchange(gPasswordAskedFor, std::nullopt));
    PostMainWindowText(Translate("Your password has been changed."), kTransientMessage);
}

// It counts also when the operator has not waited for it.
void HandlePasswordAnswer(std::string_view packet) {
    if (!gPasswordAskedFor) return;
    if (PacketBody(packet).U8() == 0) return TakePasswordAskedFor();
    gPasswordAskedFor.reset();
    const HWND dialog = FindDialog("NEWPASSWORD");
    const std::string refusal = Translate("The server has refused the change. Check the old password.");
    if (!dialog) return PostMainWindowText(refusal, MB_ICONEXCLAMATION);
    AwaitAnswer(dialog, false);
    SetDlgItemText(dialog, kResultText, refusal);
    SetFocus(GetDlgItem(dialog, kPasswordEdit));
    SendDlgItemMessage(dialog, kPasswordEdit, EM_SETSEL, 0, -1);
}

INT_PTR NewPasswordDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG)
        for (const int id : {kPasswordEdit, kNewPasswordEdit, kRepeatedPasswordEdit})
            SendDlgItemMessage(dialog, id, EM_LIMITTEXT, kLongestLoginText);
    if (message == WM_TIMER) {
        AwaitAnswer(dialog, false);
        SetDlgItemText(dialog, kResultText, Translate("The server does not answer."));
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == IDOK && IsWindowEnabled(GetDlgItem(dialog, IDOK))) AskForNewPassword(dialog);
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

// Another administrator may have changed the users since the log-in.
bool MayManageUsers(HWND dialog) {
    if (!gGatewayLoggedIn) {
        RefuseField(dialog, IDOK, Translate("You are not logged in."));
        return false;  // though he may be again by now
    }
    return gUserIsAdmin && FetchAnew(kUsersFile) && IsWindow(dialog) && MayChangeServerFile(kUsersFile, dialog);
}

void FillUserCombo(HWND dialog) {
    SendDlgItemMessage(dialog, kUserCombo, CB_RESETCONTENT);
    for (const OrganisationUser& user : ReadOrganisationUsers())
        SendDlgItemMessage(dialog, kUserCombo, CB_ADDSTRING, 0, user.name);
}

void SendAccount(const std::string& name, const std::string& packet) {
    SendPacket(packet);
    KeepUntilProven(
        {.loss = Format(Translate("The account of %s"), name), .repeat = [=] { SendAccount(name, packet); }});
}

// The server does not answer a change of an account, but the list of users that it gets behind it.
bool HasServerTakenUsers() {
    const DWORD sent = GetTickCount();
    ServeMessagesWhile([] {
        ExchangeTick();
        UploadTick();
        FlushGatewaySocket();
        return gGatewayLoggedIn && IsUploadQueued(kUsersFile);
    });
    if (!gGatewayLoggedIn || IsUnsent(kUsersFile)) return false;
    NoteProven(sent);
    return true;
}

// `action` is 'A' to add or replace the account, 'D' to delete it.
void ChangeAccount(HWND dialog, char action, const std::string& name, const std::string& password, uint32_t level) {
    if (!MayManageUsers(dialog)) return;
    std::vector<OrganisationUser> users = ReadOrganisationUsers();
    const auto known = std::ranges::find(users, name, &OrganisationUser::name);
    if (action == 'A' && known == users.end())
        users.push_back({name, ""});
    else if (action == 'D' && known != users.end())
        users.erase(known);
    if (!SaveOrganisationUsers(users)) return ComplainNotWritten(dialog, kUsersFile);
    ByteWriter body;
    body.U8(action).Text(name, kNameField).Text(password, kPasswordField).U32(level);
    const bool isOwnPassword = action == 'A' && name == gGatewayIdentity.user;
    if (isOwnPassword) gPasswordAskedFor = password;
    SendAccount(name, Packet(PacketType::UserAccount, body));
    FillUserCombo(dialog);
    for (const int id : {kUserCombo, kPasswordEdit, kLevelEdit, kResultText}) SetDlgItemText(dialog, id, "");
    const bool taken = HasServerTakenUsers();
    // A later change may have been made and taken while this one waited.
    if (taken && isOwnPassword && gPasswordAskedFor) TakeOwnPassword(*std::exchange(gPasswordAskedFor, std::nullopt));
    const char* result = !taken          ? "The server does not answer."
                         : action == 'A' ? "The account of %s has been sent to the server."
                                         : "The account of %s has been deleted.";
    SetDlgItemText(dialog, kResultText, Format(Translate(result), name));
    SetFocus(GetDlgItem(dialog, kUserCombo));
}

void SaveAccount(HWND dialog) {
    const std::string name = Trimmed(GetDlgItemText(dialog, kUserCombo));
    const std::string password = GetDlgItemText(dialog, kPasswordEdit);
    const int level = GetDlgItemInt(dialog, kLevelEdit);
    if (!PlainFileName(name) || name.size() > kLongestLoginText || name.find(',') != name.npos)
        return RefuseField(dialog, kUserCombo, Translate("This name cannot be used."));
    if (password.empty()) return RefuseField(dialog, kPasswordEdit, Translate("Enter a password."));
    if (level < 1 || (level > 3 && level != kSupervisorLevel && level != kServerLevel))
        return RefuseField(dialog, kLevelEdit, Translate("This value cannot be used."));
    ChangeAccount(dialog, 'A', name, password, uint32_t(level));
}

void DeleteAccount(HWND dialog) {
    const std::string name = Trimmed(GetDlgItemText(dialog, kUserCombo));
    if (name.empty()) return RefuseField(dialog, kUserCombo, Translate("Choose a user first."));
    if (name == gGatewayIdentity.user)
        return RefuseField(dialog, kUserCombo, Translate("You cannot delete your own account."));
    if (MessageBox(dialog, Format(Translate("Delete the account of %s?"), name), GetWindowText(dialog),
                   MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
        ChangeAccount(dialog, 'D', name, "", 0);
}

INT_PTR AccountsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        if (!gUserIsAdmin) return EndDialog(dialog, IDCANCEL);
        FillUserCombo(dialog);
        SendDlgItemMessage(dialog, kUserCombo, CB_LIMITTEXT, kLongestLoginText);
        SendDlgItemMessage(dialog, kPasswordEdit, EM_LIMITTEXT, kLongestLoginText);
        RequestServerFile("SpecialTlbs");  // with the layouts that it names, to choose from
    }
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (LOWORD(wParam) == kAddButton) SaveAccount(dialog);
    if (LOWORD(wParam) == kDeleteButton) DeleteAccount(dialog);
    if (LOWORD(wParam) == kLayoutsButton) RegisteredDialogBox("USERTLBS", dialog);
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

std::map<std::string, std::string> gChosenLayouts;  // by their users, until they are saved

// The first row of the layouts stands for none.
void FillUsersAndLayouts(HWND dialog) {
    std::set<std::string> layouts;
    for (const std::string& file : FindFiles("*.tlb")) layouts.insert(WithoutExtension(file));
    for (const OrganisationUser& user : ReadOrganisationUsers()) {
        AddListRow(dialog, kUserList, user.name, 0);
        layouts.insert(user.layout);
    }
    AddListRow(dialog, kLayoutList, Translate("(that of the level)"), 0);
    for (const std::string& layout : layouts)
        if (!layout.empty() && !EqualsNoCase(layout, "history")) AddListRow(dialog, kLayoutList, layout, 0);
}

void ShowLayoutOfUser(HWND dialog) {
    const std::vector<std::string> chosen = SelectedTexts(GetDlgItem(dialog, kUserList));
    for (const OrganisationUser& user : ReadOrganisationUsers()) {
        if (chosen != std::vector{user.name}) continue;
        const auto made = gChosenLayouts.find(user.name);
        const std::string layout = made == gChosenLayouts.end() ? user.layout : made->second;
        const LRESULT row =
            layout.empty() ? 0 : SendDlgItemMessage(dialog, kLayoutList, LB_FINDSTRINGEXACT, -1, layout);
        SendDlgItemMessage(dialog, kLayoutList, LB_SETCURSEL, row);
    }
}

void ChooseLayout(HWND dialog) {
    const LRESULT row = SendDlgItemMessage(dialog, kLayoutList, LB_GETCURSEL);
    for (const std::string& user : SelectedTexts(GetDlgItem(dialog, kUserList)))
        gChosenLayouts[user] = row == 0 ? "" : GetItemText(GetDlgItem(dialog, kLayoutList), row);
}

void SaveLayoutsOfUsers(HWND dialog) {
    if (SelectedTexts(GetDlgItem(dialog, kUserList)).empty())
        return RefuseField(dialog, kUserList, Translate("Choose a user first."));
    if (!RequiredRow(dialog, kLayoutList)) return;
    ChooseLayout(dialog);  // the users may have been selected after it
    if (!MayManageUsers(dialog)) return;
    std::vector<OrganisationUser> users = ReadOrganisationUsers();
    for (OrganisationUser& user : users)
        if (const auto made = gChosenLayouts.find(user.name); made != gChosenLayouts.end()) user.layout = made->second;
    if (!SaveOrganisationUsers(users)) return ComplainNotWritten(dialog, kUsersFile);
    gChosenLayouts.clear();
    SetDlgItemText(dialog, kResultText, Translate("Saved. It holds from the user's next log-in."));
}

INT_PTR UserLayoutsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG && !gUserIsAdmin) return EndDialog(dialog, IDCANCEL);
    if (message == WM_INITDIALOG) {
        gChosenLayouts.clear();
        FillUsersAndLayouts(dialog);
    }
    if (message == kDeselectUserMessage && wParam &&
        DeselectListItemByText(dialog, reinterpret_cast<const char*>(wParam)))
        SendDlgItemMessage(dialog, kLayoutList, LB_SETCURSEL, -1);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    if (HIWORD(wParam) == LBN_SELCHANGE) SetDlgItemText(dialog, kResultText, "");
    if (wParam == MAKEWPARAM(kUserList, LBN_SELCHANGE)) ShowLayoutOfUser(dialog);
    if (wParam == MAKEWPARAM(kLayoutList, LBN_SELCHANGE)) ChooseLayout(dialog);
    if (LOWORD(wParam) == IDOK) SaveLayoutsOfUsers(dialog);
    if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, IDCANCEL);
    return TRUE;
}

}  // namespace

bool TryOtherPassword() {
    if (!gPasswordAskedFor || gGatewayIdentity.password == *gPasswordAskedFor) return false;
    gGatewayIdentity.password = *gPasswordAskedFor;
    return true;
}

void SettlePassword() {
    if (!IsReturnAfterLoss()) gPasswordAskedFor.reset();
    if (gPasswordAskedFor && gUserPassword == *gPasswordAskedFor) TakePasswordAskedFor();
}

void RegisterAccountWindows() {
    RegisterDialog("NEWPASSWORD", NewPasswordDialogProc);
    RegisterDialog("ACCOUNTS", AccountsDialogProc);
    RegisterDialog("USERTLBS", UserLayoutsDialogProc);
    SetGatewayPacketHandler(PacketType::PasswordAnswer, HandlePasswordAnswer);
}
