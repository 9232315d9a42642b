// Who may connect: VALIDIPS for database clients, AUTHORIZE for sub-clients. And ZPUIPSERVER, the units' IP server.
#include <algorithm>
#include <optional>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/server_files.h"
#include "gateway/windows/gateway_windows.h"
#include "model/network_config.h"
#include "model/organisation.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/settings/option_dialog.h"
#include "shell/ui/list_columns.h"
#include "shell/ui/list_window.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr int kList = 155, kAddressField = 1173, kPortField = 1174, kLoginField = 1411, kPasswordField = 192;
constexpr int kAddButton = 278, kDeleteButton = 1529;
constexpr char kValidIpsFile[] = "Validips";
constexpr char kWrongAddress[] = "The IPAddress is incorrect";
constexpr size_t kLongestText = 19;
constexpr uint16_t kUnitIpServerPort = 18775;

std::vector<ValidIpRecord> gEditedIps;  // the rows of the open window
std::string gShown;                     // the file as the window has it

// Four parts, of which any number at the end may be "*".
std::optional<AuthorizedAddress> ParseAddressPattern(const std::string& text) {
    const std::vector<std::string> parts = SplitFields(text, '.');
    AuthorizedAddress address;
    if (parts.size() != address.octets.size()) return {};
    address.matchedOctets = uint8_t(std::ranges::find(parts, "*") - parts.begin());
    for (size_t i = 0; i < parts.size(); ++i) {
        const std::optional<uint32_t> number = ParseIpAddress("0.0.0." + parts[i]);
        if (i < address.matchedOctets ? !number : parts[i] != "*") return {};
        address.octets[i] = uint8_t(number.value_or(0));
    }
    return address;
}

std::string PatternText(const AuthorizedAddress& address) {
    std::string text;
    for (size_t i = 0; i < address.octets.size(); ++i)
        text += (i > 0 ? "." : "") + (i < address.matchedOctets ? std::to_string(address.octets[i]) : "*");
    return text;
}

void ShowValidIps(HWND dialog) {
    SendDlgItemMessage(dialog, kList, LB_RESETCONTENT);
    for (const ValidIpRecord& record : gEditedIps) AddColumnRow(dialog, kList, record.address + "\t" + record.login);
}

// A client gets the first entry that fits its address, so a later one for the same address would never be used.
std::vector<ValidIpRecord>::iterator FindEntryFor(const std::string& address) {
    const std::string network = address.substr(0, address.rfind('.')) + ".*";
    return std::ranges::find_if(gEditedIps, [&](const ValidIpRecord& entry) {
        return entry.address == address || entry.address == network || entry.address == "*.*.*.*";
    });
}

// An entry with the same address and log-in gets the new password.
bool AddValidIp(HWND dialog) {
    const std::optional<AuthorizedAddress> address =
        ParseAddressPattern(Trimmed(GetDlgItemText(dialog, kAddressField)));
    if (!address || address->matchedOctets == 1 || address->matchedOctets == 2) {
        RefuseField(dialog, kAddressField, kWrongAddress);
        return false;
    }
    // A client cannot send a "$" inside a line.
    for (const int id : {kLoginField, kPasswordField}) {
        const std::string text = GetDlgItemText(dialog, id);
        if (!text.empty() && text.size() <= kLongestText && text.find_first_of(" \t$") == text.npos) continue;
        RefuseField(dialog, id, Translate("Enter 1 to 19 characters, without blanks or $."));
        return false;
    }
    const ValidIpRecord record{PatternText(*address), GetDlgItemText(dialog, kLoginField),
                               GetDlgItemText(dialog, kPasswordField)};
    const auto earlier = FindEntryFor(record.address);
    if (earlier == gEditedIps.end()) {
        gEditedIps.push_back(record);
    } else if (earlier->address == record.address && earlier->login == record.login) {
        *earlier = record;
    } else {
        RefuseField(dialog, kAddressField,
                    Format(Translate("The entry %s already covers this address. Delete it first."), earlier->address));
        return false;
    }
    ShowValidIps(dialog);
    for (const int id : {kAddressField, kLoginField, kPasswordField}) SetDlgItemText(dialog, id, "");
    SetFocus(GetDlgItem(dialog, kAddressField));
    return true;
}

void DeleteValidIp(HWND dialog) {
    const std::optional<ListRow> row = RequiredRow(dialog, kList);
    if (!row) return;
    gEditedIps.erase(gEditedIps.begin() + row->index);
    DeleteListRow(dialog, kList, row->index);
}

// An entry that was typed and not added yet is meant to be saved too.
bool SaveValidIps(HWND dialog) {
    if (!GetDlgItemText(dialog, kAddressField).empty() && !AddValidIp(dialog)) return false;
    if (!MayChangeServerFile(kValidIpsFile, dialog)) return false;
    std::string lines;
    for (const auto& [address, login, password] : gEditedIps) lines += Format("%s %s %s\r\n", address, login, password);
    MarkServerFileEdited(kValidIpsFile, gShown);
    if (!ReplaceFile(kValidIpsFile, lines, FileAccess::OwnerOnly)) {
        ComplainNotWritten(dialog, kValidIpsFile);
        return false;
    }
    ReadValidIps();
    return true;
}

INT_PTR ValidIpsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG) {
        // A list that came only later would be replaced by what is shown now.
        if (!MayChangeServerFile(kValidIpsFile, GetParent(dialog))) return EndDialog(dialog, IDCANCEL);
        gEditedIps = gValidIps;
        gShown = ReadWholeFile(kValidIpsFile).value_or("");
        FitListColumns(dialog, kList);
        ShowValidIps(dialog);
    }
    if (message == WM_DESTROY) gEditedIps.clear();
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    if (id == kAddButton) AddValidIp(dialog);
    if (id == kDeleteButton) DeleteValidIp(dialog);
    if (id == IDCANCEL || (id == IDOK && SaveValidIps(dialog))) EndDialog(dialog, id);
    return TRUE;
}

bool AddAuthorizedAddress(HWND dialog) {
    const std::optional<AuthorizedAddress> address =
        ParseAddressPattern(Trimmed(GetDlgItemText(dialog, kAddressField)));
    const bool full = size_t(SendDlgItemMessage(dialog, kList, LB_GETCOUNT)) >= kMostAuthorizedAddresses;
    if (!address || full) {
        RefuseField(dialog, kAddressField, address ? Translate("The list is full.") : kWrongAddress);
        return false;
    }
    if (SendDlgItemMessage(dialog, kList, LB_FINDSTRINGEXACT, -1, PatternText(*address)) == LB_ERR)
        AddListRow(dialog, kList, PatternText(*address), 0);
    SetDlgItemText(dialog, kAddressField, "");
    return true;
}

bool TellIfNotSaved(HWND dialog, bool saved) {
    if (!saved) RefuseField(dialog, IDOK, Translate("The settings could not be saved."));
    return saved;
}

bool SaveAuthorizeList(HWND dialog) {
    if (!GetDlgItemText(dialog, kAddressField).empty() && !AddAuthorizedAddress(dialog)) return false;
    const HWND list = GetDlgItem(dialog, kList);
    gAuthorizedAddresses.clear();
    for (int row = 0; row < SendMessage(list, LB_GETCOUNT); ++row)
        gAuthorizedAddresses.push_back(ParseAddressPattern(GetItemText(list, row)).value());
    return TellIfNotSaved(dialog, SaveAuthorizedAddresses() && SaveNetworkConfig());
}

INT_PTR IpListDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG)
        for (const AuthorizedAddress& address : gAuthorizedAddresses)
            AddListRow(dialog, kList, PatternText(address), 0);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    if (id == kAddButton) AddAuthorizedAddress(dialog);
    if (const auto row = id == kDeleteButton ? RequiredRow(dialog, kList) : std::nullopt)
        DeleteListRow(dialog, kList, row->index);
    if (id == IDCANCEL || (id == IDOK && SaveAuthorizeList(dialog))) EndDialog(dialog, id);
    return TRUE;
}

// An empty address stands for no server. The port is always the same.
void FillUnitIpServer(HWND dialog) {
    const uint32_t address = gNetworkConfig.unitIpServerAddress;
    SetDlgItemText(dialog, kAddressField, address != 0 ? FormatIpAddress(address) : "");
    SetDlgItemInt(dialog, kPortField, kUnitIpServerPort);
}

bool StoreUnitIpServer(HWND dialog) {
    const std::string text = Trimmed(GetDlgItemText(dialog, kAddressField));
    const std::optional<uint32_t> address = text.empty() ? 0 : ParseIpAddress(text);
    if (!address) {
        RefuseField(dialog, kAddressField, kWrongAddress);
        return false;
    }
    gNetworkConfig.unitIpServerAddress = *address;
    return TellIfNotSaved(dialog, SaveNetworkConfig());
}

}  // namespace

void RegisterAddressWindows() {
    RegisterDialog("VALIDIPS", ValidIpsDialogProc);
    RegisterDialog("AUTHORIZE", IpListDialogProc);
    RegisterDialog("ZPUIPSERVER", OptionDialogProc<FillUnitIpServer, StoreUnitIpServer, Fields::Text>);
}
