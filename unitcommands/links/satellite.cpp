// INMARSATSETTINGS and ZPUINMARSATSET: a unit's satellite address, and how often it reports that way.
#include "base/scan.h"
#include "platform/dialog.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr char kAddressWindow[] = "INMARSATSETTINGS", kReportingWindow[] = "ZPUINMARSATSET";
constexpr size_t kLength = 14;
constexpr int kSendButton = 265, kReportingButton = 447, kInterval = 1292;

// Byte 11 says which of the two parts a command carries.
constexpr size_t kPartsOffset = 11, kMinutesOffset = 12;
constexpr uint8_t kHasAddress = 2, kHasReporting = 4;

constexpr Field kAddress[] = {U8Field(220, 10)};
constexpr Field kSendsPosition[] = {CheckField(1093, kPartsOffset, 0)};

void SendAddress(HWND window, int track) {
    UnitMessage command = FormCommand(window, kAddress, kSatelliteSettingsType, kLength);
    command[kPartsOffset] = kHasAddress;
    if (SendNow(track, command)) PostIncomingMessage("The new address was sent to the ZPU", kTransientMessage);
}

void OpenReporting(HWND window, int track) {
    RegisteredDialogBox(kReportingWindow, window, track);
}

void SendReporting(HWND window, int track) {
    double hours = 0, minutes = 0;
    const bool given = Scan(GetDlgItemText(window, kInterval), "%lf:%lf", hours, minutes) == 2;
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
    if (GetDlgItemText(reporting, kInterval).empty())
        SetDlgItemText(reporting, kInterval, Format("%02d:%02d", minutes / 60, minutes % 60));
}

}  // namespace

void RegisterSatelliteSettingsWindows() {
    RegisterUnitDialog({.name = kAddressWindow,
                        .open = Asking(kSatelliteSettingsType),
                        .buttons = {{kSendButton, SendAddress}, {kReportingButton, OpenReporting}}});
    RegisterUnitDialog(
        {.name = kReportingWindow, .open = Asking(kSatelliteSettingsType), .buttons = {{IDOK, SendReporting}}});
    SetAnswerHandler(kSatelliteSettingsType, kLength, ShowInMarSatConfig);
}
