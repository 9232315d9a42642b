// What a unit is told about its satellite link (INMARSATSETTINGS, ZPUINMARSATSET), and what it is told over it: by the
// monitor of the station, and by the windows that send a text, settings or outputs.
#include "unitcommands/links/satellite.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/field_helpers.h"
#include "shell/ui/list_helpers.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/ports/port_monitor.h"
#include "unitcomm/satellite/reports.h"
#include "unitcomm/satellite/station.h"
#include "unitcommands/field_table.h"
#include "unitcommands/inputs/input_windows.h"
#include "unitcommands/register.h"
#include "unitcommands/texts/text_commands.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr char kAddressWindow[] = "INMARSATSETTINGS", kReportingWindow[] = "ZPUINMARSATSET";
constexpr size_t kLength = 14;
constexpr int kSendButton = 265, kReportingButton = 447, kIntervalField = 1292;

// Byte 11 says which of the two parts a command carries.
constexpr size_t kPartsOffset = 11, kMinutesOffset = 12;
constexpr uint8_t kHasAddress = 2, kHasReporting = 4;

constexpr Field kAddress[] = {U8Field(220, 10)};
constexpr Field kSendsPosition[] = {CheckField(1093, kPartsOffset, 0)};

void SendAddress(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kSatelliteSettingsType, kLength);
    if (!ReadForm(window, kAddress, command)) return;
    command[kPartsOffset] = kHasAddress;
    if (SendNow(track, command)) PostIncomingMessage("The new address was sent to the ZPU", kTransientMessage);
}

void SendReporting(HWND window, int track) {
    double hours = 0, minutes = 0;
    const bool given = Scan(GetDlgItemText(window, kIntervalField), "%lf:%lf", hours, minutes) == 2;
    UnitMessage command = FormCommand(window, kSendsPosition, kSatelliteSettingsType, kLength);
    command[kPartsOffset] |= kHasReporting;
    PutField<uint16_t>(command, kMinutesOffset, given ? std::clamp<double>(hours * 60 + minutes, 0, UINT16_MAX) : 30);
    SendNow(track, command);
    CloseUnitWindow(window);
}

void ShowInMarSatConfig(int, const UnitMessageView& report, int track) {
    FillRest(FindUnitWindow(track, kAddressWindow), kAddress, report);
    const HWND reporting = FindUnitWindow(track, kReportingWindow);
    const int minutes = report.u16(kMinutesOffset);
    FillRest(reporting, kSendsPosition, report);
    if (GetDlgItemText(reporting, kIntervalField).empty())
        SetDlgItemText(reporting, kIntervalField, Format("%02d:%02d", minutes / 60, minutes % 60));
}

// Over the link

constexpr int kMessageList = 155, kAddressField = 220, kTextField = 221, kDistressBox = 1018, kPositionBox = 1093,
              kFirstOutputBox = 1168, kNumberField = 1300, kSecondOptionBox = 1302, kThirdOptionBox = 1303;
constexpr char kNotConnected[] = "Not connected to an InMarSat D+ station";
constexpr size_t kLineLength = 38, kLineCount = 3;

enum Item {
    kMonitor = 1,
    kActivate,
    kPosition,
    kResetGps,
    kDeactivate,
    kMessage,
    kLongMessage,
    kConfig,
    kInputs,
    kOutputs
};

// The link may have ended while the window was open.
void SendAndClose(HWND dialog, int track, UnitMessageView payload) {
    if (!InMarSatStationConnected()) return RefuseField(dialog, IDOK, kNotConnected);
    BuildInMarSatFrame(track, payload);
    CloseUnitWindow(dialog);
}

void ListStoredMessages(HWND dialog, int) {
    for (const auto& [number, text] : ReadStoredMessages()) {
        if (number != uint8_t(number)) continue;
        const LRESULT row = SendDlgItemMessage(dialog, kMessageList, LB_ADDSTRING, 0, Format("%d: %s", number, text));
        SendDlgItemMessage(dialog, kMessageList, LB_SETITEMDATA, row, number);
    }
}

void SendStoredMessage(HWND dialog, int track) {
    const LRESULT row = SendDlgItemMessage(dialog, kMessageList, LB_GETCURSEL);
    if (row < 0) return ShowListRequiredMessage(dialog);
    ByteWriter payload;
    payload.U16(IsDlgButtonChecked(dialog, kDistressBox) ? 0x20 : 0);
    payload.U16(SendDlgItemMessage(dialog, kMessageList, LB_GETITEMDATA, row));
    SendAndClose(dialog, track, payload.U32(TypedNumber(dialog, kNumberField, INT32_MIN, INT32_MAX)).bytes);
}

void SendLongMessage(HWND dialog, int track) {
    std::vector<std::string> lines = BreakIntoLines(GetDlgItemText(dialog, kTextField), kLineLength);
    if (lines.size() > kLineCount)
        return RefuseField(dialog, kTextField, Translate("The text is longer than three lines."));
    lines.resize(kLineCount);
    ByteWriter payload;
    payload.U16(2);
    for (const std::string& line : lines) {
        std::string field = ConvertToDisplayOrder(line);
        field.resize(kLineLength);
        payload.Bytes(field);
    }
    SendAndClose(dialog, track, payload.U16(4000).U16(50).U16(1000).U16(50).U16(20).bytes);
}

void SendConfiguration(HWND dialog, int track) {
    double minutes = 0, seconds = 0;
    Scan(GetDlgItemText(dialog, kIntervalField), "%d:%d", minutes, seconds);
    ByteWriter payload;
    payload.U16(5).U8(TypedNumber(dialog, kAddressField, 0, UINT8_MAX));
    payload.U8(IsDlgButtonChecked(dialog, kPositionBox) | !IsDlgButtonChecked(dialog, kSecondOptionBox) << 1 |
               !IsDlgButtonChecked(dialog, kThirdOptionBox) << 2);
    SendAndClose(dialog, track, payload.U16(uint16_t(std::clamp<double>(minutes * 60 + seconds, 0, UINT16_MAX))).bytes);
}

void SendOutputs(HWND dialog, int track) {
    uint8_t outputs = 0;
    for (const int output : {0, 1, 2}) outputs |= IsDlgButtonChecked(dialog, kFirstOutputBox + output) << output;
    SendAndClose(dialog, track, InMarSatOutputs(outputs));
}

// The keys choose an item also without the list, which opens only while the station is connected.
bool IsWithinReach(int track) {
    const bool connected = InMarSatStationConnected();
    if (connected && !gTracks[track].satelliteId.empty()) return true;
    connected ? PostMainWindowText(Translate("The vehicle is not active."), kTransientMessage)
              : PostMainWindowText(kNotConnected, MB_ICONSTOP);
    return false;
}

INT_PTR InMarSatMonitorDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_COMMAND && LOWORD(wParam) == IDCANCEL) DestroyWindow(dialog);
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

void OpenInMarSatMonitor(HWND owner, int track, int item) {
    constexpr int kInputCount = 8;
    if (item > kMonitor && !IsWithinReach(track)) return;
    if (item >= kActivate && item <= kDeactivate)
        return SendInMarSatCommand(track, kSatelliteActivate + item - kActivate);
    switch (item) {
        case kMonitor:
            if (!FindDialog("INMARSATMON")) CreateDialogParam("INMARSATMON", gMainWindow, InMarSatMonitorDialogProc);
            BringWindowToTop(FindDialog("INMARSATMON"));
            return;
        case kMessage: RegisteredDialogBox("INMARSATOUTMESSAGE", owner, track); return;
        case kLongMessage: RegisteredDialogBox("INMARSATLONGMESSAGE", owner, track); return;
        case kConfig: RegisteredDialogBox("INMARSATCONFIG", owner, track); return;
        case kOutputs: RegisteredDialogBox("INMARSATOUTPUTS", owner, track); return;
        case kInputs: SendInMarSatCommand(track, kSatelliteInputs); return ShowInputStatusWindow(track, kInputCount);
    }
}

void RegisterSatelliteWindows() {
    RegisterUnitDialog({.name = kAddressWindow,
                        .open = Asking(kSatelliteSettingsType),
                        .buttons = {{kSendButton, SendAddress}, {kReportingButton, OpeningDialog(kReportingWindow)}}});
    RegisterUnitDialog(
        {.name = kReportingWindow, .open = Asking(kSatelliteSettingsType), .buttons = {{IDOK, SendReporting}}});
    SetAnswerHandler(kSatelliteSettingsType, kLength, ShowInMarSatConfig);
    RegisterDialog("INMARSAT", InMarSatDialogProc);
    RegisterUnitDialog(
        {.name = "INMARSATOUTMESSAGE", .open = ListStoredMessages, .buttons = {{IDOK, SendStoredMessage}}});
    RegisterUnitDialog({.name = "INMARSATLONGMESSAGE", .buttons = {{IDOK, SendLongMessage}}});
    RegisterUnitDialog({.name = "INMARSATCONFIG", .buttons = {{IDOK, SendConfiguration}}});
    RegisterUnitDialog({.name = "INMARSATOUTPUTS", .buttons = {{IDOK, SendOutputs}}});
}
