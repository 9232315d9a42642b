// PORTCONFIG: which device hangs on which port, at which rate. MODEMINI: the operator's text for a modem.
#include "base/scan.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/commands.h"
#include "shell/ui/list_helpers.h"
#include "shell/ui/long_work.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_monitor.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/modem_line.h"
#include "unitcomm/register.h"

namespace {

constexpr int kPortList = 137, kBaudCombo = 158, kListenButton = 221, kVehiclesButton = 268, kKindCombo = 306,
              kDeviceButton = 378, kInitialiseButton = 390, kAutoFetchButton = 1065;
constexpr int kModemTextField = 378;

constexpr int kTextPortAbsent = 611, kTextNoPorts = 616, kTextModemSettings = 875, kTextMobitexSettings = 922,
              kTextPortInUse = 938;

constexpr int kTabStops[] = {36, 136};
constexpr uint32_t kBaudRates[] = {0, 300, 1200, 2400, 4800, 9600, 19200, 38400, 115200};  // 0: the device's default

// What the operator has chosen so far.
std::array<PortSetupRecord, kPortCount> gWorkingSetup;
std::array<bool, kPortCount> gChanged;

void Complain(HWND dialog, const std::string& text) {
    MessageBox(dialog, text, "", MB_ICONWARNING);
}

INT_PTR ModemIniDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, DWL_USER, LOWORD(lParam));
        SendDlgItemMessage(dialog, kModemTextField, EM_LIMITTEXT, kLongestModemInitText);
        SetDlgItemText(dialog, kModemTextField, LoadModemInitText(LOWORD(lParam)));
        return TRUE;
    }
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    const int port = int(GetWindowLong(dialog, DWL_USER));
    if (LOWORD(wParam) == IDOK && !SaveModemInitText(port, GetDlgItemText(dialog, kModemTextField)))
        Complain(dialog, Translate("The settings could not be saved."));
    else
        EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

// The dialog behind the device button; null for a device that has none. Its parameter holds the port in the low word
// and the chosen device in the high word.
const char* SettingsDialogOf(int code) {
    if (IsModemDevice(code)) return "MODEMINI";
    if (IsSmsDevice(code)) return "SMSINI";
    return code == kDeviceKtzModem ? "KTZMODEMSTP" : nullptr;
}

int SelectedPort(HWND dialog) {
    return std::max(0, int(SendDlgItemMessage(dialog, kPortList, LB_GETCURSEL)));
}

bool IsInUse(int port) {
    return gPortLines[port].lineState != kPortFree && FindTrackServedByPort(port) >= 0;
}

std::string PortLine(int port) {
    if (!gPortLines[port].present) return Format("Com%d\t%s", port + 1, Translate("Unavailable"));
    const PortSetupRecord& setup = gWorkingSetup[port];
    const std::string rate = setup.baudRate ? std::to_string(setup.baudRate) : "";
    return Format("Com%d\t%s\t%s", port + 1, DeviceName(setup.deviceCode), rate);
}

void ShowSelectedPort(HWND dialog) {
    const int port = SelectedPort(dialog);
    const PortSetupRecord setup = gWorkingSetup[port];
    ReplaceListItemText(GetDlgItem(dialog, kPortList), port, PortLine(port));
    SendDlgItemMessage(dialog, kKindCombo, CB_SETCURSEL,
                       IsUnlistedDevice(setup.deviceCode) ? -1 : int(setup.kindIndex));
    const auto rate = std::ranges::find(kBaudRates, uint32_t{setup.baudRate});
    SendDlgItemMessage(dialog, kBaudCombo, CB_SETCURSEL, rate == std::end(kBaudRates) ? -1 : rate - kBaudRates);

    const char* settings = SettingsDialogOf(setup.deviceCode);
    SetDlgItemText(dialog, kDeviceButton,
                   LoadResString(setup.deviceCode == kDeviceMobitex ? kTextMobitexSettings : kTextModemSettings));
    EnableDlgItem(dialog, kDeviceButton, settings != nullptr);
    SetDlgItemText(dialog, kAutoFetchButton, Translate(gInfraRedAutoFetch ? "Auto fetch off" : "Auto fetch on"));
    EnableDlgItem(dialog, kAutoFetchButton, setup.deviceCode == kDeviceInfraRed);
}

bool Fill(HWND dialog) {
    gWorkingSetup = gPortSetup;
    gChanged = {};
    int shown = 0;
    for (int port = 0; port < kPortCount; ++port) {
        if (!gPortLines[port].present) OpenSerialPort(port);  // it may have been plugged in meanwhile
        if (gPortLines[port].present) shown = port + 1;
    }
    SendDlgItemMessage(dialog, kPortList, LB_SETTABSTOPS, std::size(kTabStops), kTabStops);
    for (int port = 0; port < shown; ++port) SendDlgItemMessage(dialog, kPortList, LB_ADDSTRING, 0, PortLine(port));
    for (const DeviceKind& kind : DeviceKinds()) SendDlgItemMessage(dialog, kKindCombo, CB_ADDSTRING, 0, kind.name);
    for (const uint32_t rate : kBaudRates)
        SendDlgItemMessage(dialog, kBaudCombo, CB_ADDSTRING, 0, rate ? std::to_string(rate) : "default");
    SendDlgItemMessage(dialog, kPortList, LB_SETCURSEL, 0);
    ShowSelectedPort(dialog);
    return shown > 0;
}

// Takes over what one of the two combos shows; a new kind of device brings its own rate.
void ChangePort(HWND dialog, int combo) {
    const int port = SelectedPort(dialog);
    const int choice = std::max(0, int(SendDlgItemMessage(dialog, combo, CB_GETCURSEL)));
    if (IsInUse(port) || !gPortLines[port].present) {
        Complain(dialog, LoadResString(IsInUse(port) ? kTextPortInUse : kTextPortAbsent));
    } else if (combo == kBaudCombo && IsUnlistedDevice(gWorkingSetup[port].deviceCode)) {
        if (kBaudRates[choice]) gWorkingSetup[port].baudRate = kBaudRates[choice];
        gChanged[port] = true;
    } else {
        const uint32_t kindIndex = combo == kKindCombo ? choice : gWorkingSetup[port].kindIndex;
        const DeviceKind& kind = DeviceKinds()[kindIndex];
        const uint32_t rate = combo == kBaudCombo ? kBaudRates[choice] : 0;
        gWorkingSetup[port] = {kind.code, kindIndex, rate ? rate : kind.defaultBaudRate};
        gChanged[port] = true;
    }
    ShowSelectedPort(dialog);
}

// An open port is closed first, which may take half a second.
void Reopen(int port) {
    ShowWaitCursor();
    OpenSerialPort(port);
    HideWaitCursor();
}

void Confirm(HWND dialog) {
    for (int port = 0; port < kPortCount; ++port) {
        if (!gChanged[port]) continue;
        CloseSerialPort(port);  // while it still has its old device
        gPortSetup[port] = gWorkingSetup[port];
        Reopen(port);
    }
    if (!SavePortSetup()) Complain(dialog, Translate("The settings could not be saved."));
    EndDialog(dialog, IDOK);
}

void OnCommand(HWND dialog, int id, int notification) {
    const int port = SelectedPort(dialog), device = gWorkingSetup[port].deviceCode;
    switch (id) {
        case kKindCombo:
        case kBaudCombo:
            if (notification == CBN_SELCHANGE) ChangePort(dialog, id);
            return;
        case kPortList:
            if (notification == LBN_SELCHANGE) ShowSelectedPort(dialog);
            return;
        case kInitialiseButton:
            if (IsInUse(port)) return Complain(dialog, LoadResString(kTextPortInUse));
            Reopen(port);
            return ShowSelectedPort(dialog);
        case kAutoFetchButton: gInfraRedAutoFetch = !gInfraRedAutoFetch; return ShowSelectedPort(dialog);
        case kListenButton: return OpenPortMonitor(port);
        case kDeviceButton: RegisteredDialogBox(SettingsDialogOf(device), dialog, MAKELPARAM(port, device)); return;
        case kVehiclesButton: Confirm(dialog); return PostCommand(kCmdTrackSetup);
        case IDOK: return Confirm(dialog);
        case IDCANCEL: EndDialog(dialog, IDCANCEL); return;
    }
}

INT_PTR PortsSetupDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_INITDIALOG && !Fill(dialog)) {
        Complain(GetParent(dialog), LoadResString(kTextNoPorts));
        EndDialog(dialog, IDCANCEL);
    }
    if (message == WM_COMMAND) OnCommand(dialog, LOWORD(wParam), HIWORD(wParam));
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void RegisterPortSetupDialogs() {
    RegisterDialog("PORTCONFIG", PortsSetupDlgProc);
    RegisterDialog("MODEMINI", ModemIniDialogProc);
}
