// Starts a GSM modem from its file, and edits that file in the dialog SMSINI.
#include "unitcomm/sms/settings.h"

#include <utility>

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
constexpr int kAnswerMilliseconds = 500, kSlowCardMilliseconds = 5000;
constexpr char kOk[] = "\r\nOK\r\n";

using Listener = std::function<void(const std::string& reply)>;

// A modem that is off says nothing, and is asked no more.
void Ask(int port, const std::string& command, const Listener& hear) {
    AskPort(port, {command + '\r', kOk, kAnswerMilliseconds, [=](const std::string& reply) {
                       hear(reply);
                       if (reply.empty()) EndPortDialogue(port);
                   }});
}

// Three wrong PINs lock the card, so one that it has refused is not sent again until the file is changed. But a card
// that is open, or not ready yet, refuses the right one too. After that it gets its PIN only when it asks for it.
struct Pin {
    std::optional<FileInfo> file;  // as it was when the PIN was sent
    bool waitsToBeAsked = false, isRefused = false;
};
std::array<Pin, kPortCount> gPins;

void WhenCardAsksForPin(int port, const Listener& hear, const std::function<void()>& act) {
    Ask(port, "at+cpin?", [=](const std::string& reply) {
        hear(reply);
        if (reply.find("SIM PIN") != reply.npos) act();
    });
}

void TryPin(int port, const std::string& command, const Listener& hear) {
    const auto isRefusal = [](const std::string& reply) { return reply.find("ERROR") != reply.npos; };
    const Listener judge = [=](const std::string& reply) {
        hear(reply);
        if (reply.empty()) return EndPortDialogue(port);
        if (reply.ends_with(kOk)) return;
        gPins[port].isRefused = std::exchange(gPins[port].waitsToBeAsked, true);
        if (!gPins[port].isRefused && isRefusal(reply))
            WhenCardAsksForPin(port, hear, [port] { gPins[port].isRefused = true; });
    };
    // Until the card has checked it, there is only an echo, or what a modem says when it starts.
    AskPort(port, {command + '\r', kOk, kAnswerMilliseconds, [=](const std::string& reply) {
                       if (reply.ends_with(kOk) || isRefusal(reply)) return judge(reply);
                       hear(reply);
                       AskPort(port, {"", kOk, kSlowCardMilliseconds, judge});
                   }});
}

void SendPin(int port, const std::string& command, const FileInfo& file, const Listener& hear) {
    if (gPins[port].file != file) gPins[port] = {file};
    if (gPins[port].isRefused) return;
    if (!gPins[port].waitsToBeAsked) return TryPin(port, command, hear);
    WhenCardAsksForPin(port, hear, [=] { TryPin(port, command, hear); });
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
