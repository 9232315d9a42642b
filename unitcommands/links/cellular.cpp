// The windows for a unit's cellular modem: GPRSSETTINGS, SMSSETTINGS, PHONECTL and PHONESETUP.
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kGprsWindow[] = "GPRSSETTINGS", kSmsWindow[] = "SMSSETTINGS", kPhoneWindow[] = "PHONECTL",
               kDiallingWindow[] = "PHONESETUP";
constexpr size_t kSimLength = 42, kOldGprsLength = 112, kNewGprsLength = 134, kNumbersLength = 126,
                 kDiallingLength = 14;

constexpr int kSendButton = 226, kSendGprsButton = 265, kGroupButton = 403, kSendNumbersButton = 1053,
              kSendSimButton = 1106, kDiallingButton = 1458;
constexpr int kPin = 1051, kApn = 1705, kUser = 1411, kPassword = 1706, kServer = 1707;

// Both forms of the GPRS settings begin with these. The old one has a shorter user name, which may fill its field.
constexpr Field kSim[] = {U16Field(kPin, 10).ShownAs("%04u"), TextField(1052, 12, 30)};
constexpr Field kOldGprs[] = {TextField(kApn, 42, 30), TextField(kUser, 72, 18).Between(0, 18),
                              TextField(kPassword, 90, 18), AddressField(kServer, 108)};
constexpr Field kNewGprs[] = {TextField(kApn, 42, 30), TextField(kUser, 72, 40), TextField(kPassword, 112, 18),
                              AddressField(kServer, 130)};

constexpr Field kNumbers[] = {TextField(224, 10, 29), TextField(223, 39, 29), TextField(225, 68, 29),
                              TextField(160, 97, 29)};

constexpr Field kDialEvery = SignedField(466, 10, 16), kRetryEvery = SignedField(1095, 12, 16);
constexpr Field kDialling[] = {kDialEvery, kRetryEvery};

FieldTable GprsFields(size_t length) {
    return length == kOldGprsLength ? kOldGprs : kNewGprs;
}

void LimitSim(HWND window) {
    LimitForm(window, kSim);
    SendDlgItemMessage(window, kPin, EM_LIMITTEXT, 4);
}

void OpenGprs(HWND window, int) {
    SetWindowLong(window, DWL_USER, kNewGprsLength);
    LimitSim(window);
    LimitForm(window, kNewGprs);
}

// In the form in which the unit has reported.
std::optional<UnitMessage> TypedGprsSettings(HWND window) {
    UnitMessage command = BlankUnitMessage(kSmsGprsSetupType, GetWindowLong(window, DWL_USER));
    if (!ReadForm(window, kSim, command) || !ReadForm(window, GprsFields(command.size()), command)) return {};
    return command;
}

void SendGprs(HWND window, int track) {
    const std::optional<UnitMessage> command = TypedGprsSettings(window);
    if (!command) return;
    QueueUnitMessage(*command, AckPattern(kSmsGprsSetupType), track);
    CloseUnitWindow(window);
}

void SendGprsToGroup(HWND window, int) {
    if (const std::optional<UnitMessage> command = TypedGprsSettings(window))
        PickUnits(window, {.name = "BROADCASTGPRSSETTINGS", .send = SendingNow(*command)});
}

// The SMS page asks the same question as the GPRS button. No window opens over it while the operator is at work there.
void HandleSetupReply(int, const UnitMessageView& report, int track) {
    const HWND smsPage = FindUnitWindow(track, kSmsWindow);
    const HWND page = smsPage ? smsPage : FindUnitWindow(track, kGprsWindow);
    const bool hasGprs = report.size() > kSimLength;
    FillRest(page, kSim, report);
    if (smsPage || (page && !hasGprs)) SendShortUnitCommand(track, kAskPhoneNumbersType);
    if (!hasGprs || (smsPage && GetActiveWindow() == smsPage)) return;
    const HWND window = OpenUnitWindow(track, kGprsWindow);
    SetWindowLong(window, DWL_USER, report.size());
    EnableDlgItem(window, kGroupButton, report.size() == kNewGprsLength);
    FillRest(window, kSim, report);
    FillRest(window, GprsFields(report.size()), report);
}

void OpenSms(HWND window, int track) {
    LimitSim(window);
    LimitForm(window, kNumbers);
    SendShortUnitCommand(track, kAskSmsGprsSetupType);
}

void OpenPhone(HWND window, int track) {
    LimitForm(window, kNumbers);
    SendShortUnitCommand(track, kAskPhoneNumbersType);
}

// This window has only three of the numbers.
void SendPhoneNumbers(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kPhoneNumbersType, kNumbersLength);
    PutBytes(command, kUnitMessageHead, ReportInUnitWindow(window));
    ReadForm(window, FieldTable(kNumbers).first(3), command);
    SendNow(track, command);
}

void SendSmsNumbers(HWND window, int track) {
    const UnitMessage command = FormCommand(window, kNumbers, kPhoneNumbersType, kNumbersLength);
    if (command != BlankUnitMessage(kPhoneNumbersType, kNumbersLength)) SendNow(track, command);
}

void SendSim(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kSmsGprsSetupType, kSimLength);
    if (GetDlgItemText(window, kPin).empty() || !ReadForm(window, kSim, command)) return;
    QueueUnitMessage(command, AckPattern(kSmsGprsSetupType), track);
}

void ShowUnitTexts(int, const UnitMessageView& report, int track) {
    for (const char* name : {kSmsWindow, kPhoneWindow}) FillRest(FindUnitWindow(track, name), kNumbers, report);
    if (const HWND window = FindUnitWindow(track, kPhoneWindow))
        ReportInUnitWindow(window) = report.bytes(kUnitMessageHead);
}

void SendDialling(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kDiallingType, kDiallingLength);
    if (!ReadForm(window, kDialling, command)) return;
    if (StoredValue(kDialEvery, command) >= 0 && StoredValue(kRetryEvery, command) >= 1)
        SendNow(track, command);
    else
        PostIncomingMessage("Connect setup is missing !!!", kTransientMessage);
}

void ShowPhoneSetup(int, const UnitMessageView& report, int track) {
    FillRest(FindUnitWindow(track, kDiallingWindow), kDialling, report);
}

}  // namespace

void RegisterCellularWindows() {
    RegisterUnitDialog({.name = kGprsWindow,
                        .open = OpenGprs,
                        .buttons = {{kSendGprsButton, SendGprs}, {kGroupButton, SendGprsToGroup}}});
    RegisterUnitDialog({.name = kSmsWindow,
                        .open = OpenSms,
                        .buttons = {{kSendNumbersButton, SendSmsNumbers}, {kSendSimButton, SendSim}}});
    RegisterUnitDialog({.name = kPhoneWindow,
                        .open = OpenPhone,
                        .buttons = {{kSendButton, SendPhoneNumbers}, {kDiallingButton, OpeningPage(kDiallingWindow)}}});
    RegisterUnitDialog(
        {.name = kDiallingWindow, .open = Asking(kDiallingType), .buttons = {{kSendButton, SendDialling}}});

    for (const size_t length : {kSimLength, kOldGprsLength, kNewGprsLength})
        SetAnswerHandler(kSmsGprsSetupType, length, HandleSetupReply);
    SetAnswerHandler(kPhoneNumbersType, kNumbersLength, ShowUnitTexts);
    SetAnswerHandler(kDiallingType, kDiallingLength, ShowPhoneSetup);
}
