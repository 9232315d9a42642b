// ZPUCONFIG: when a unit stores and transmits its positions, its retries and its working hours.
#include "base/scan.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kWindow[] = "ZPUCONFIG";
constexpr int kSendButton = 226, kGroupButton = 1401, kSaveButton = 1484;
constexpr int kUnitId = 319, kVersion = 475, kCompressedBox = 1168, kSerialNumber = 1409, kApplication = 476;
constexpr int kHoursBox = 1098, kAlways = 423, kByDays = 424, kSunday = 410, kDays = 7;

// The whole image; older units know only its first 32 or 42 bytes.
constexpr size_t kShortLength = 32, kNamedLength = 42, kFullLength = 46;
constexpr size_t kFlagsOffset = 14, kDaysOffset = 31, kNameOffset = 32;
constexpr uint8_t kEveryDay = 127;
constexpr int kUsualOffDelay = 30, kNoDistance = 65535;

constexpr Field kBios[] = {SignedField(142, 10, 16).InStepsOf(0.01, "%.2f")};
constexpr Field kOffDelay[] = {U8Field(1411, 15).WhenEmpty(kUsualOffDelay).Optional()};
constexpr Field kHours[] = {U8Field(1097, 28).Between(0, 24), U8Field(1096, 29).Between(0, 24)};
constexpr Field kFields[] = {
    CheckField(1037, kFlagsOffset, 0),
    CheckField(1044, kFlagsOffset, 3),
    CheckField(kHoursBox, kFlagsOffset, 6),
    U16Field(1036, 18).WhenEmpty(kNoDistance).Optional(),
    U16Field(1035, 22).WhenEmpty(kNoDistance).Optional(),
    U16Field(1077, 24).WhenEmpty(10),
    U16Field(1078, 26).WhenEmpty(10),
    SignedField(1, 30, 8).Between(-12, 12).WhenEmpty(-5),
};

// Three fields in a row: hours, minutes, seconds. A report may flag an interval with the next higher bit too.
struct Interval {
    int hoursField;
    size_t offset;
    uint8_t flag;
};
constexpr Interval kIntervals[] = {{1041, 16, 0x02}, {1038, 20, 0x10}};

constexpr std::pair<int, const char*> kNeededForGroup[] = {
    {1035, "The storage distance offset must be entered"},
    {1040, "The storage interval must be entered"},
    {1036, "The transmission distance offset must be entered"},
    {1043, "The transmission interval must be entered"},
    {1077, "The retry count must be entered"},
    {1078, "The retry interval must be entered"},
    {1, "The GMT offset must be entered"},
};

void EnableDays(HWND window, int) {
    for (int day = 0; day < kDays; ++day) EnableDlgItem(window, kSunday + day, IsDlgButtonChecked(window, kByDays));
}

void EnableHours(HWND window, int track) {
    const bool limited = IsDlgButtonChecked(window, kHoursBox);
    for (const int id : {kHours[0].control, kHours[1].control, kByDays}) EnableDlgItem(window, id, limited);
    if (!limited) CheckRadioButton(window, kAlways, kByDays, kAlways);
    if (limited && !IsFilled(window, kHours[0].control)) SetDlgItemText(window, kHours[0].control, "0");
    if (limited && !IsFilled(window, kHours[1].control)) SetDlgItemText(window, kHours[1].control, "24");
    EnableDays(window, track);
}

void Open(HWND window, int track) {
    constexpr int kAskConfigurationStatus = 5;
    SendKenwoodStatusCall(track, kAskConfigurationStatus, kCaptureType);
    EnableHours(window, track);
}

void FillIdentity(HWND window, int track, const UnitMessageView& report) {
    FillForm(window, kBios, report);
    const int revision = report.size() == kFullLength ? report.u8(41) : 0;
    SetDlgItemText(window, kVersion, Format(revision ? "%.2f.%d" : "%.2f", report.i16(12) / 100.0, revision));
    CheckDlgButton(window, kCompressedBox, HasCompressedLink(track));
    SetDlgItemText(window, kUnitId, report.text(1, kUnitMessageHead - 1));
    SetDlgItemText(window, kApplication, report.text(kNameOffset, 9));
    SetDlgItemText(window, kSerialNumber, report.size() == kFullLength ? Format("%ld", report.i32(42)) : "");
}

void FillUnitConfigDialog(int, const UnitMessageView& report, int track) {
    const HWND window = TakeUnitConfigWindow(kWindow, track);
    if (!window) return;
    FillIdentity(window, track, report);
    for (const int stale : {1035, 1036, 1096, 1097, 1411}) SetDlgItemText(window, stale, "");
    FillForm(window, kFields, report);
    if (gOffDelayOption) FillForm(window, kOffDelay, report);

    for (const Interval& interval : kIntervals) {
        const int seconds = report.u8(kFlagsOffset) & interval.flag * 3 ? report.u16(interval.offset) : 0;
        int field = interval.hoursField;
        for (const int part : {seconds / 3600, seconds / 60 % 60, seconds % 60})
            SetDlgItemText(window, field++, Format("%02d", part));
    }

    const bool limited = IsDlgButtonChecked(window, kHoursBox);
    const int days = limited ? report.u8(kDaysOffset) % (kEveryDay + 1) % kEveryDay : 0;
    if (limited) FillForm(window, kHours, report);
    for (int day = 0; day < kDays; ++day) CheckDlgButton(window, kSunday + day, days >> day & 1);
    CheckRadioButton(window, kAlways, kByDays, days ? kByDays : kAlways);
    EnableHours(window, track);
}

std::optional<UnitMessage> TypedImage(HWND window) {
    UnitMessage image = BlankUnitMessage(kCaptureType, kFullLength);
    StoreValue(kOffDelay[0], image, kUsualOffDelay);
    if (!ReadForm(window, kFields, image) || !ReadForm(window, kHours, image)) return {};
    if (gOffDelayOption && !ReadForm(window, kOffDelay, image)) return {};

    for (const auto [hours, offset, flag] : kIntervals) {
        for (int part = 0; part < 3; ++part)
            if (!CheckNumber(window, hours + part)) return {};
        const int seconds = TypedNumber(window, hours, 0, 11) * 3600 + TypedNumber(window, hours + 1, 0, 59) * 60 +
                            TypedNumber(window, hours + 2, 0, 59);
        PutField<uint16_t>(image, offset, seconds);
        if (seconds != 0) image[kFlagsOffset] |= flag;
    }

    for (int day = 0; day < kDays; ++day) image[kDaysOffset] |= IsDlgButtonChecked(window, kSunday + day) << day;
    if (image[kDaysOffset] == 0 || !IsDlgButtonChecked(window, kByDays)) image[kDaysOffset] = kEveryDay;
    return image;
}

// A unit takes the form that goes with what it has reported of itself. The newest leaves out the versions and the name.
constexpr size_t kCompactLength = 28;
UnitMessage InFormOfUnit(HWND window, UnitMessage image) {
    if (!IsFilled(window, kApplication)) {
        image.resize(kShortLength);
    } else if (!IsFilled(window, kSerialNumber)) {
        image.resize(kNamedLength);
    } else {
        image.erase(image.begin() + kUnitMessageHead, image.begin() + kFlagsOffset);
        image.resize(kCompactLength);
    }
    return image;
}

void Send(HWND window, int track) {
    const std::optional<UnitMessage> image = TypedImage(window);
    if (!image) return;
    const UnitMessage command = InFormOfUnit(window, *image);
    if (!HasServingPort(track) || !ConfirmAirTimeCost(AirTimeWarning::UnitConfig, track)) return;
    if (command.size() == kCompactLength)
        QueueUnitMessage(command, AckPattern(kSettingsAckType), track);
    else
        SendNow(track, command);
}

void SaveAsDefault(HWND window, int track) {
    const std::optional<UnitMessage> image = TypedImage(window);
    if (image && HasServingPort(track)) ReplaceFile(kDefaultConfigFile, UnitMessageView(*image).bytes());
}

std::optional<UnitMessage> BuildGroupUnitConfig(HWND window) {
    for (const auto& [control, complaint] : kNeededForGroup) {
        if (IsFilled(window, control)) continue;
        PostIncomingMessage(complaint, kTransientMessage);
        SetFocus(GetDlgItem(window, control));
        return {};
    }
    std::optional<UnitMessage> image = TypedImage(window);
    if (!image) return {};
    for (const Interval& interval : kIntervals) (*image)[kFlagsOffset] |= interval.flag;
    StoreValue(kOffDelay[0], *image, kUsualOffDelay);
    PutText(*image, kNameOffset, GetDlgItemText(window, kApplication), 9);
    return InFormOfUnit(window, *image);
}

void SendToGroup(HWND window, int) {
    const std::optional<UnitMessage> command = BuildGroupUnitConfig(window);
    if (!command) return;
    CloseUnitWindow(window);
    PickUnits(gMainWindow,
              {"BROADCASTZPUCONFIG", kSettingsAckType, AirTimeWarning::GroupUnitConfig, SendingNow(*command)});
}

}  // namespace

void RegisterUnitConfigWindow() {
    RegisterUnitDialog({.name = kWindow,
                        .scope = UnitDialogScope::OneUnit,
                        .open = Open,
                        .buttons = {{kSendButton, Send},
                                    {kGroupButton, SendToGroup},
                                    {kSaveButton, SaveAsDefault},
                                    {kHoursBox, EnableHours},
                                    {kAlways, EnableDays},
                                    {kByDays, EnableDays}}});
    SetAnswerHandler(kCaptureType, kFullLength, FillUnitConfigDialog);
}
