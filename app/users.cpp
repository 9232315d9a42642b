// Logging in at the station, changing the operator, the administration of users, and the station's radio number.
#include "app/users.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "base/byte_reader.h"
#include "base/scan.h"
#include "gateway/kept_work.h"
#include "gateway/login.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "model/options.h"
#include "platform/controls.h"
#include "platform/file.h"
#include "platform/menu.h"
#include "platform/resource.h"
#include "routes/editor/route_editor.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/user_file.h"
#include "shell/settings/option_dialog.h"
#include "shell/startup/logo_window.h"
#include "shell/view/operator_notes.h"
#include "tracks/controls/button_layouts.h"
#include "tracks/controls/layout_files.h"

namespace {

enum : int {
    kNameField = 1411,
    kPasswordField = 192,
    kLevelField = 1409,
    kAddButton = 278,
    kReplaceButton = 1025,
    kDeleteButton = 1529,
    kMakeAdministratorButton = 280,
    kSwitchButton = 1663,
    kSaveButton = 1020,
    kRadioIdField = 2096,
};

constexpr char kMissingText[] = "Missing User name or Password !!!";
constexpr char kNotFoundText[] = "User name or Password not found!!!";
constexpr int16_t kFormerAdministratorLevel = 2;

void BecomeUser(const std::vector<UserRecord>& users, size_t index) {
    gUserLevel = users[index].level;
    gUserIsAdmin = index == 0;
}

// The menus for tracking and for settings are the administrator's, and so are the routes that were opened.
void EnableAdministratorMenus(bool enabled) {
    constexpr int kTrackingMenu = 3, kSettingsMenu = 6;
    for (const int position : {kTrackingMenu, kSettingsMenu})
        EnableMenuItem(GetMenu(gMainWindow), position, MF_BYPOSITION | (enabled ? MF_ENABLED : MF_GRAYED));
    EnableRouteButtons();
}

auto OperatorNow() {
    return std::tie(gUserName, gUserPassword, gUserLevel, gUserIsAdmin);
}

// Since the operator was changed here. After a lost link it is still him, and not whoever had logged in.
std::optional<std::tuple<std::string, std::string, int32_t, uint32_t>> gChangedOperator;

void ApplyRights() {
    gChangedOperator = OperatorNow();
    EnableAdministratorMenus(gUserIsAdmin);
    ShowLoginInMenu();
    if (FileExists(LayoutFileOfLevel())) ChooseLayoutOfOperator();
    LayoutTrackControlButtons();
}

// A gateway log-in brings rights of its own.
void TakeRightsOfLogin() {
    EnableAdministratorMenus(true);
    if (!IsReturnAfterLoss()) gChangedOperator.reset();
    if (!gChangedOperator) return;
    OperatorNow() = *gChangedOperator;
    ApplyRights();
}

// LOGIN and CHANGEAUTHORIZE

void LimitCredentials(HWND dialog) {
    for (int field : {kNameField, kPasswordField}) SendDlgItemMessage(dialog, field, EM_LIMITTEXT, kLongestUserText);
}

void OpenLogIn(HWND dialog) {
    constexpr int kBelowLogo = 200;
    LimitCredentials(dialog);
    RECT own{};
    if (gLogoShown && GetWindowRect(dialog, &own))
        MoveWindow(dialog, own.left, own.top + kBelowLogo, RectWidth(own), RectHeight(own));
}

// Any attempt against the list of users costs the administrator's rights.
bool BeginAttempt(HWND dialog) {
    if (GetDlgItemText(dialog, kNameField).empty() || GetDlgItemText(dialog, kPasswordField).empty()) {
        MessageBox(dialog, kMissingText, "");
        return false;
    }
    gUserIsAdmin = 0;
    return true;
}

bool Authenticate(HWND dialog, const std::vector<UserRecord>& users) {
    const std::string name = GetDlgItemText(dialog, kNameField), password = GetDlgItemText(dialog, kPasswordField);
    const auto user =
        std::ranges::find_if(users, [&](const UserRecord& u) { return u.name == name && u.password == password; });
    if (user == users.end()) {
        MessageBox(dialog, kNotFoundText, "");
        return false;
    }
    gUserName = name;
    gUserPassword = password;
    BecomeUser(users, user - users.begin());
    return true;
}

bool LogIn(HWND dialog) {
    if (!BeginAttempt(dialog)) return false;
    if (const auto users = ReadUsers()) return Authenticate(dialog, *users);
    // The first account gets one try.
    const std::vector first{FirstAccount()};
    const bool accepted = Authenticate(dialog, first);
    if (accepted)
        WriteUsers(first);
    else
        EndDialog(dialog, IDCANCEL);
    return accepted;
}

bool ChangeUser(HWND dialog) {
    const auto users = ReadUsers();
    if (!users) {
        MessageBox(dialog, Translate("This station has no users of its own."), "");
        return true;
    }
    if (!BeginAttempt(dialog) || !Authenticate(dialog, *users)) return false;
    ApplyRights();
    return true;
}

// KTZUSERS works on this copy; nothing reaches the file before "Save".

std::vector<UserRecord> gUsers;

// -1 for a name that is not listed.
int IndexOfTypedName(HWND dialog) {
    const auto user = std::ranges::find(gUsers, GetDlgItemText(dialog, kNameField), &UserRecord::name);
    return user == gUsers.end() ? -1 : static_cast<int>(user - gUsers.begin());
}

void ShowUser(HWND dialog, int index) {
    if (index >= 0) {
        SetDlgItemText(dialog, kPasswordField, gUsers[index].password);
        SetDlgItemInt(dialog, kLevelField, gUsers[index].level);
    }
    EnableDlgItem(dialog, kAddButton, index < 0 && !GetDlgItemText(dialog, kNameField).empty());
    EnableDlgItem(dialog, kReplaceButton, index >= 0);
    EnableDlgItem(dialog, kDeleteButton, index >= 0 && gUsers.size() > 1);
    EnableDlgItem(dialog, kMakeAdministratorButton, index > 0);
    EnableDlgItem(dialog, kSwitchButton, index >= 0);
}

void ListUsers(HWND dialog, int selected) {
    SendDlgItemMessage(dialog, kNameField, CB_RESETCONTENT);
    for (const UserRecord& user : gUsers) SendDlgItemMessage(dialog, kNameField, CB_ADDSTRING, 0, user.name);
    SendDlgItemMessage(dialog, kNameField, CB_SETCURSEL, selected);
    ShowUser(dialog, gUsers.empty() ? -1 : selected);
}

// Empty fields leave the record as it is.
void ReadUserFields(HWND dialog, UserRecord& user) {
    if (const std::string password = GetDlgItemText(dialog, kPasswordField); !password.empty())
        user.password = password;
    Scan(GetDlgItemText(dialog, kLevelField), "%hd", user.level);
}

void ChangeUsers(HWND dialog, int button) {
    int index = IndexOfTypedName(dialog);
    if ((button == kAddButton) != (index < 0) || (button == kDeleteButton && gUsers.size() < 2)) return;
    if (button == kAddButton) {
        UserRecord user{.name = GetDlgItemText(dialog, kNameField), .password = ""};
        ReadUserFields(dialog, user);
        if (user.name.empty() || user.password.empty()) return PostMainWindowText(kMissingText, kTransientMessage);
        index = static_cast<int>(gUsers.size());
        gUsers.push_back(user);
    } else if (button == kReplaceButton) {
        ReadUserFields(dialog, gUsers[index]);
    } else if (button == kDeleteButton) {
        gUsers.erase(gUsers.begin() + index);
        index = 0;
    } else {
        gUsers.front().level = kFormerAdministratorLevel;
        gUsers[index].level = kAdministratorLevel;
        std::rotate(gUsers.begin(), gUsers.begin() + index, gUsers.begin() + index + 1);
        index = 0;
    }
    ListUsers(dialog, index);
    EnableDlgItem(dialog, kSaveButton, true);
}

void OnUsersCommand(HWND dialog, int id, int notification) {
    const int index = IndexOfTypedName(dialog);
    if (id == kNameField && notification == CBN_SELCHANGE)
        ShowUser(dialog, int(SendDlgItemMessage(dialog, id, CB_GETCURSEL)));
    if (id == kNameField && notification == CBN_EDITCHANGE) ShowUser(dialog, index);
    if (id == kAddButton || id == kReplaceButton || id == kDeleteButton || id == kMakeAdministratorButton)
        ChangeUsers(dialog, id);
    if (id == kSwitchButton && index >= 0) {
        BecomeUser(gUsers, index);
        ApplyRights();
    }
    if (id == kSaveButton && !WriteUsers(gUsers)) return ComplainNotWritten(dialog, kUsersFile);
    if (id == kSwitchButton || id == kSaveButton || id == IDCANCEL) EndDialog(dialog, id);
}

INT_PTR UsersDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_COMMAND) OnUsersCommand(dialog, LOWORD(wParam), HIWORD(wParam));
    if (message != WM_INITDIALOG) return message == WM_COMMAND;
    SendDlgItemMessage(dialog, kNameField, CB_LIMITTEXT, kLongestUserText);
    SendDlgItemMessage(dialog, kPasswordField, EM_LIMITTEXT, kLongestUserText);
    SetDlgItemInt(dialog, kLevelField, UserRecord().level);
    EnableDlgItem(dialog, kSaveButton, false);
    ListUsers(dialog, 0);
    return TRUE;
}

void ManageUsers() {
    const auto users = ReadUsers();
    if (users && !gUserIsAdmin) {
        MessageBox(gMainWindow, Translate("Only the administrator may manage the users."), "", MB_ICONWARNING);
        return;
    }
    gUsers = users.value_or(std::vector<UserRecord>{});
    DialogBoxParam("KTZUSERS", gMainWindow, UsersDialogProc);
    gUsers.clear();
}

// VHFIDUSER

constexpr char kRadioIdFile[] = "vhfiduser";

void FillRadioId(HWND dialog) {
    SetDlgItemText(dialog, kRadioIdField, Format("%hd", gOwnRadioId));
}

bool StoreRadioId(HWND dialog) {
    Scan(GetDlgItemText(dialog, kRadioIdField), "%hd", gOwnRadioId);
    const bool written = ReplaceFile(kRadioIdFile, Format("%c%c", gOwnRadioId & 0xFF, gOwnRadioId >> 8));
    if (!written) ComplainNotWritten(dialog, kRadioIdFile);
    return written;
}

INT_PTR VhfIdUserDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const bool saves = message == WM_COMMAND && LOWORD(wParam) == kSaveButton;
    return OptionDialogProc<FillRadioId, StoreRadioId>(dialog, message, saves ? IDOK : wParam, lParam);
}

}  // namespace

bool LogInStationUser() {
    return DialogBoxParam("LOGIN", gMainWindow, OptionDialogProc<OpenLogIn, LogIn, Fields::Text>) == IDOK;
}

void ReadOwnRadioId() {
    const std::string bytes = ReadWholeFile(kRadioIdFile).value_or("");
    gOwnRadioId = bytes.size() >= 2 ? ByteReader(bytes).U16() : 1;
}

void RegisterUsers() {
    SetStep(LoginStep::RestoreMenus, TakeRightsOfLogin);
    SetStep(EndLoginStep::RestoreMenus, [] { EnableAdministratorMenus(true); });
    SetCommand(kCmdUsers, ManageUsers);
    SetCommand(kCmdChangeUser, [] {
        DialogBoxParam("CHANGEAUTHORIZE", gMainWindow, OptionDialogProc<LimitCredentials, ChangeUser, Fields::Text>);
    });
    RegisterDialog("VHFIDUSER", VhfIdUserDialogProc);
}
