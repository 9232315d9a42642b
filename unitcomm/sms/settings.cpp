// Starts a GSM modem from its file, and edits that file in the dialog SMSINI.
#include "unitcomm/sms/settings.h"

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"

namespace {

constexpr int kPinField = 1051, kCentreField = 1052;
constexpr size_t kLongestCommandText = 80;
constexpr int kAnswerMilliseconds = 500;
constexpr char kOk[] = "\r\nOK\r\n";

using Listener = std::function<void(const std::string& reply)>;

// A modem that is off says nothing, and is asked no more.
void Ask(int port, const std::string& command, const Listener& hear) {
    AskPort(port, {command + '\r', kOk, kAnswerMilliseconds, [=](const std::string& reply) {
                       hear(reply);
                       if (reply.empty()) EndPortDialogue(port);
                   }});
}

// The file as it was when its PIN was refused. Three wrong ones lock the card, so it is not tried again.
std::array<std::optional<FileInfo>, kPortCount> gRefusedFiles;

// An open card takes no PIN, not even the right one, but needs it after the modem was off.
void AskWhetherOpen(int port, const FileInfo& file, const Listener& hear) {
    Ask(port, "at+cpin?", [=](const std::string& reply) {
        hear(reply);
        if (!reply.empty() && reply.find("READY") == reply.npos) gRefusedFiles[port] = file;
    });
}

void SendPin(int port, const std::string& command, const FileInfo& file, const Listener& hear) {
    if (gRefusedFiles[port] == file) return;
    Ask(port, command, [=](const std::string& reply) {
        hear(reply);
        if (!reply.empty() && !reply.ends_with(kOk)) AskWhetherOpen(port, file, hear);
    });
}

void SendOwnCommands(int port, const FileInfo& file, const Listener& hear) {
    for (const std::string& field : SplitFields(LoadModemInitText(port).substr(0, kLongestCommandText), ';')) {
        const std::string command = Trimmed(field);
        if (StartsWithNoCase(command, "at+cpin="))
            SendPin(port, command, file, hear);
        else if (!command.empty())
            Ask(port, command, hear);
    }
}

// The PIN with which the cards are delivered: the first line of "simpin.cfg".
std::string UsualPin() {
    const auto lines = LinesOf("simpin.cfg");
    return lines.empty() ? "7394" : Trimmed(lines[0]);
}

void Fill(HWND dialog, int port) {
    const std::string text = LoadModemInitText(port);
    std::string pin;
    size_t centreAt = 0;
    Scan(text, "at+cpin=%[^;]; at+csca=%n", pin, centreAt);
    if (centreAt == 0) return;
    SetDlgItemText(dialog, kPinField, pin);
    SetDlgItemText(dialog, kCentreField, text.substr(centreAt));
}

bool Save(HWND dialog, int port, int deviceCode) {
    const auto argument = [deviceCode](const std::string& text) {
        return deviceCode != kDeviceSmsGm12 || text.empty() || text.starts_with('"') ? text : '"' + text + '"';
    };
    const std::string pin = Trimmed(GetDlgItemText(dialog, kPinField));
    const std::string text = "at+cpin=" + argument(pin.empty() ? UsualPin() : pin) +
                             "; at+csca=" + argument(Trimmed(GetDlgItemText(dialog, kCentreField)));
    if (ReplaceFile(ModemFileName(port), text, FileAccess::OwnerOnly)) return true;
    MessageBox(dialog, Translate("The settings could not be saved."), "", MB_ICONWARNING);
    return false;
}

}  // namespace

void InitialiseGsmModem(int port, const Listener& hear) {
    const auto file = GetFileInfo(ModemFileName(port));
    if (!file) return;
    SendOwnCommands(port, *file, hear);
    if (PortDeviceCode(port) == kDeviceSmsM1) Ask(port, "at+cnmi=0,2,0,0,0", hear);
    const bool isGm12 = PortDeviceCode(port) == kDeviceSmsGm12;
    for (const char* command :
         isGm12 ? std::array{"ATE1", "AT+CNMI=3,2,0,0", "AT+CMEE=2"} : std::array{"at+cnmi=1,1,0,0,0", "at+cmgf=0", ""})
        if (*command) Ask(port, command, hear);
}

std::string SmsCentreNumber(int port) {
    std::string digits;
    Scan(LoadModemInitText(port), "%*[^;]; at+csca%*[=\"]+%20[0-9]", digits);
    return digits;
}

INT_PTR ModemSettingsDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, lParam);
        Fill(dialog, LOWORD(lParam));
        return TRUE;
    }
    if (message != WM_COMMAND) return FALSE;
    const int id = LOWORD(wParam);
    const LPARAM device = GetWindowLong(dialog, DWL_USER);
    if (id == IDCANCEL || (id == IDOK && Save(dialog, LOWORD(device), HIWORD(device)))) EndDialog(dialog, id);
    return TRUE;
}
