// ZPUVREMCONFIG: the configuration of the units that live on a battery and switch their receiver on only at times.
#include "base/scan.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/windows/air_time.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr char kWindow[] = "ZPUVREMCONFIG", kGeneral[] = "VREMGENERAL", kPower[] = "VREMPOWERMANAGEMENT",
               kTracking[] = "VREMTRACKING";
constexpr const char* kPages[] = {kGeneral, kPower, kTracking};

constexpr int kTabs = 1648, kSendButton = 226, kGroupButton = 1401, kApplication = 1650, kCompressedBox = 1168;
constexpr int kSlider = 1468, kSensitivity = 1482, kStillDelay = 1409;
constexpr int kPeriod = 1525, kColdStart = 1475, kWarmStart = 1476;
constexpr int kStillOff = 1649, kStillPeriodic = 1652, kMovingOn = 1651, kMovingPeriodic = 1653;
constexpr int kStoreBox = 1089, kTransmitBox = 1093;

// The report has the unit's versions and voltage in front of what the command has.
constexpr size_t kCommandLength = 30, kReportLength = 44, kPeriodOffset = 10, kFlagsOffset = 17;

// Time-outs count tens of seconds.
constexpr int kLeastColdStart = 12, kMostStart = 30;

constexpr Field kIdentity[] = {SignedField(142, 10, 16).InStepsOf(0.01, "%.2f"),
                               U8Field(1480, 23).InStepsOf(0.1, "%.1f")};
constexpr Field kGeneralFields[] = {
    U16Field(1077, 22),        U16Field(1078, 24),       SignedField(1, 26, 8).Between(-12, 12).WhenEmpty(-5),
    U8Field(kSensitivity, 27), U8Field(kStillDelay, 28), U8Field(3, 29).InStepsOf(0.1, "%.1f").RoundedDown(),
};
constexpr Field kPowerFields[] = {
    ChoiceField(kColdStart, 12).Plus(-kLeastColdStart),
    ChoiceField(kWarmStart, 13),
    CheckField(kStillPeriodic, kFlagsOffset, 0),
    CheckField(kMovingOn, kFlagsOffset, 1),
    CheckField(1171, kFlagsOffset, 2),
};
constexpr Field kTrackingFields[] = {
    U8Field(1477, 14),
    U8Field(1479, 15).Plus(1),
    U8Field(1478, 16),
    CheckField(kTransmitBox, kFlagsOffset, 3),
    CheckField(kStoreBox, kFlagsOffset, 5),
    U16Field(1036, 18).WhenEmpty(1000),
    U16Field(1035, 20).WhenEmpty(100),
};
constexpr FieldTable kPageFields[] = {kGeneralFields, kPowerFields, kTrackingFields};

void EnableFields(HWND window, int) {
    const HWND power = PageOf(window, kPower), tracking = PageOf(window, kTracking);
    EnableDlgItem(power, kPeriod, !IsDlgButtonChecked(power, kStillOff) || !IsDlgButtonChecked(power, kMovingOn));
    for (const int id : {1035, 1477}) EnableDlgItem(tracking, id, IsDlgButtonChecked(tracking, kStoreBox));
    for (const int id : {1036, 1478, 1479}) EnableDlgItem(tracking, id, IsDlgButtonChecked(tracking, kTransmitBox));
}

void Open(HWND window, int) {
    CreatePages(window, kTabs, kPages);
    const HWND general = PageOf(window, kGeneral), power = PageOf(window, kPower);
    SendDlgItemMessage(general, kStillDelay, EM_LIMITTEXT, 2);
    SendDlgItemMessage(general, kSlider, TBM_SETRANGE, TRUE, MAKELPARAM(0, 255));
    SendDlgItemMessage(power, kPeriod, DTM_SETFORMAT, 0, "H:mm:ss");
    for (int tens = 0; tens <= kMostStart; ++tens) {
        const std::string text = Format("%02d:%02d", tens / 6, tens % 6 * 10);
        SendDlgItemMessage(power, kWarmStart, CB_ADDSTRING, 0, text);
        if (tens >= kLeastColdStart) SendDlgItemMessage(power, kColdStart, CB_ADDSTRING, 0, text);
    }
}

void FillVremConfigDialog(int, const UnitMessageView& report, int track) {
    const HWND window = TakeUnitConfigWindow(kWindow, track);
    if (!window) return;
    FillForm(window, kIdentity, report);
    SetDlgItemText(window, kApplication, Format("%s %.2f", report.text(14, 9), report.i16(12) / 100.0));
    CheckDlgButton(window, kCompressedBox, HasCompressedLink(track));

    const UnitMessageView settings = report.bytes(kReportLength - kCommandLength);
    for (size_t i = 0; i < std::size(kPages); ++i) FillForm(PageOf(window, kPages[i]), kPageFields[i], settings);
    const HWND general = PageOf(window, kGeneral), power = PageOf(window, kPower);
    SendDlgItemMessage(general, kSlider, TBM_SETPOS, TRUE, GetDlgItemInt(general, kSensitivity));
    CheckDlgButton(power, kStillOff, !IsDlgButtonChecked(power, kStillPeriodic));
    CheckDlgButton(power, kMovingPeriodic, !IsDlgButtonChecked(power, kMovingOn));
    const int seconds = settings.u16(kPeriodOffset);
    const SYSTEMTIME period{2000, 1, 0, 1, WORD(seconds / 3600), WORD(seconds / 60 % 60), WORD(seconds % 60), 0};
    SendDlgItemMessage(power, kPeriod, DTM_SETSYSTEMTIME, 0, &period);
    EnableFields(window, track);
}

std::optional<UnitMessage> TypedCommand(HWND window) {
    UnitMessage command = BlankUnitMessage(kCaptureType, kCommandLength);
    for (size_t i = 0; i < std::size(kPages); ++i)
        if (!ReadPage(window, kTabs, kPages, i, kPageFields[i], command)) return {};
    SYSTEMTIME period{};
    SendDlgItemMessage(PageOf(window, kPower), kPeriod, DTM_GETSYSTEMTIME, 0, &period);
    StoreValue(U16Field(kPeriod, kPeriodOffset), command, period.wHour * 3600 + period.wMinute * 60 + period.wSecond);
    return command;
}

void Send(HWND window, int track) {
    const std::optional<UnitMessage> command = TypedCommand(window);
    if (command && HasServingPort(track) && ConfirmAirTimeCost(AirTimeWarning::LowPowerConfig, track))
        SendNow(track, *command);
}

// The group's configuration is a file; the command itself goes to this unit alone. The group's other units may be of
// models that take another form.
void SaveAndSend(HWND window, int track) {
    const std::optional<UnitMessage> command = TypedCommand(window);
    if (!command || !HasServingPort(track)) return;
    ReplaceFile(kDefaultConfigFile, UnitMessageView(*command).bytes());
    Send(window, track);
}

bool OnMessage(HWND window, int, UINT message, WPARAM, LPARAM lParam) {
    if (message != WM_HSCROLL) return TurnPages(window, kTabs, kPages, message, lParam);
    const HWND general = PageOf(window, kGeneral);
    return SetDlgItemInt(general, kSensitivity, SendDlgItemMessage(general, kSlider, TBM_GETPOS));
}

}  // namespace

void RegisterLowPowerWindow() {
    std::vector<UnitButton> buttons = {{kSendButton, Send}, {kGroupButton, SaveAndSend}};
    for (const int id : {kStillOff, kStillPeriodic, kMovingOn, kMovingPeriodic, kStoreBox, kTransmitBox})
        buttons.push_back({id, EnableFields});
    RegisterUnitDialog(
        {.name = kWindow, .scope = UnitDialogScope::OneUnit, .open = Open, .buttons = buttons, .other = OnMessage});
    SetAnswerHandler(kCaptureType, kReportLength, FillVremConfigDialog);
}
