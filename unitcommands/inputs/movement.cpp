// DRIVERCONTROL: what a unit does about speeding, long stops, idling and movement after working hours.
#include <utility>

#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/window.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "tracks/controls/track_commands.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/field_table.h"
#include "unitcommands/lists/entity_listing.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kWindow[] = "DRIVERCONTROL";
constexpr size_t kLength = 38, kRegionStatusLength = 48, kSpeedOffset = 10, kIdleSpeedOffset = 23;
constexpr int kGroupButton = 3, kDirectSmsButton = 1048, kSpeedUnits[] = {1251, 1920};
constexpr int kSpeedLimit = 1006, kStillTime = 1255, kStillRadius = 1256, kIdleSpeed = 1258;

// What the unit has told for an open window.
enum Told { kNothingTold, kFirstPartTold, kAllTold };

// In byte 30 the command says with the first that its speed limit is in km/h; a report may say so with either.
constexpr size_t kFlagsOffset = 30;
constexpr uint8_t kInKmh = 4, kReportedInKmh = 8;

constexpr Field Minutes(size_t offset) {
    return SignedField(kStillTime, offset, 32).Between(0, INT32_MAX).InStepsOf(1 / 60.0, "%ld").Optional();
}

constexpr Field kStillTimeField = Minutes(14);
constexpr Field kNumbers[] = {
    U16Field(1253, 12).Optional(),         U16Field(1254, 20).Optional(), kStillTimeField,
    U16Field(kStillRadius, 18).Optional(), U16Field(1257, 24).Optional(), U16Field(1423, 26).Optional(),
    U8Field(1424, 28).Optional(),          U8Field(1259, 29).Optional()};

bool InMiles() {
    return gDistanceUnit != 'K';
}

Field KmhField(int control, size_t offset) {
    return U8Field(control, offset).InStepsOf(InMiles() ? kMilesPerKilometre : 1, "%d").RoundedDown().Optional();
}

void AddBoxes(std::vector<Field>& fields, int firstBox, int count, size_t offset, int firstBit = 0) {
    for (int i = 0; i < count; ++i) fields.push_back(CheckField(firstBox + i, offset, firstBit + i));
}

// All but the speed limit.
std::vector<Field> MovementFields() {
    std::vector<Field> fields(std::begin(kNumbers), std::end(kNumbers));
    AddBoxes(fields, 1169, 8, 11);
    AddBoxes(fields, 1177, 7, 22);
    fields.insert(fields.end(), {CheckField(1185, 22, 7), CheckField(1184, kFlagsOffset, 0),
                                 CheckField(1186, kFlagsOffset, 1), KmhField(kIdleSpeed, kIdleSpeedOffset)});
    return fields;
}

// Older units count in metres per second.
int ShownSpeed(int limit, bool inKmh) {
    if (inKmh) return InMiles() ? int(limit * kMilesPerKilometre) : limit;
    return InMiles() ? (9 * limit + 2) / 4 : (18 * limit + 2) / 5;
}

void ShowSpeedLimit(HWND window, int limit, bool inKmh) {
    const HWND field = GetDlgItem(window, kSpeedLimit);
    const bool isTyped = !GetWindowText(field).empty() && GetWindowLong(field, GWL_USERDATA) == 0;
    if (limit == 0 || isTyped) return;
    SetDlgItemInt(window, kSpeedLimit, ShownSpeed(limit, inKmh));
    SetWindowLong(field, GWL_USERDATA, limit);
}

// The limit as it was reported, unless the operator has changed it.
UnitMessage WithSpeedLimit(UnitMessage command, int typed, int reported, bool inKmh) {
    const int kmh = InMiles() ? typed * 8 / 5 : typed;
    const int metresPerSecond = InMiles() ? (4 * typed + 4) / 9 : (5 * typed + 9) / 18;
    StoreValue(U8Field(kSpeedLimit, kSpeedOffset), command,
               typed == ShownSpeed(reported, inKmh) ? reported
               : inKmh                              ? kmh
                                                    : metresPerSecond);
    if (inKmh) command[kFlagsOffset] |= kInKmh;
    return command;
}

// Returns what sends the settings to a unit, in that unit's own measure of speed; nothing when they are incomplete.
std::function<void(int track)> BuildStillTimeCommand(HWND window) {
    const char* missing = IsFilled(window, kSpeedLimit)     ? nullptr
                          : !IsFilled(window, kStillRadius) ? "The still radius  or speed limit is missing"
                          : !IsFilled(window, kStillTime)   ? "The max still time is missing"
                                                            : nullptr;
    if (missing) {
        PostIncomingMessage(missing, kTransientMessage);
        return {};
    }
    UnitMessage command = BlankUnitMessage(kDriverControlType, kLength);
    if (!CheckNumber(window, kSpeedLimit) || !ReadForm(window, MovementFields(), command)) return {};
    if (!IsFilled(window, kStillRadius)) StoreValue(kStillTimeField, command, 0);
    const int limit = TypedNumber(window, kSpeedLimit, 0, INT16_MAX);
    const int reported = GetWindowLong(GetDlgItem(window, kSpeedLimit), GWL_USERDATA);
    return
        [=](int track) { SendNow(track, WithSpeedLimit(command, limit, reported, gTrackActivity[track].speedsInKmh)); };
}

void Open(HWND window, int) {
    for (const int label : kSpeedUnits) SetDlgItemText(window, label, InMiles() ? "MPH" : "K/H");
}

void Send(HWND window, int track) {
    const auto send = BuildStillTimeCommand(window);
    if (!send || !ConfirmAirTimeCost(AirTimeWarning::DriverControl, track)) return;
    send(track);
    CloseUnitWindow(window);
}

void SendToGroup(HWND window, int) {
    if (const auto send = BuildStillTimeCommand(window))
        PickUnits(window, {"BROADCASTMOVEMENTCTRL", kDriverControlAckType, AirTimeWarning::GroupDriverControl, send});
}

void HandleMovementReport(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track)) return;
    const bool inKmh = report.u8(kFlagsOffset) & (kInKmh | kReportedInKmh);
    if (inKmh) gTrackActivity[track].speedsInKmh = true;
    if (!TakeAnswer(track, kDriverControlType)) return;
    const HWND window = FindUnitWindow(track, kWindow);
    SetWindowLong(window, DWL_USER, kAllTold);
    FillRest(window, MovementFields(), report);
    ShowSpeedLimit(window, report.u8(kSpeedOffset), inKmh);
}

// Older units tell the first part of these settings at the end of the status of their regions.
void HandleRegionStatusReport(int port, const UnitMessageView& report, int track) {
    if (IsFromOtherUnit(port, report, track) || !TakeAnswer(track, kRegionStatusType)) return;
    if (std::exchange(gTrackActivity[track].awaited.regionStatus, false)) ShowRegionStatus(track, report);
    const HWND window = FindUnitWindow(track, kWindow);
    if (!window || GetWindowLong(window, DWL_USER) != kNothingTold) return;  // the operator may be at work there
    SetWindowLong(window, DWL_USER, kFirstPartTold);
    std::vector<Field> fields = {U16Field(1253, 34).Optional(), Minutes(36), U16Field(kStillRadius, 40).Optional(),
                                 U16Field(1254, 42).Optional()};
    AddBoxes(fields, 1169, 8, 44);
    AddBoxes(fields, 1177, 4, 32, 2);
    FillRest(window, fields, report);
    ShowSpeedLimit(window, report.u8(33), report.u8(32) & 0x80);
}

// An open window that has its answer stays as it is, for the operator may have begun to change the limits.
void AskMovementControl(int track) {
    const LPARAM told = GetWindowLong(FindUnitWindow(track, kWindow), DWL_USER);
    if (told == kNothingTold) SendNow(track, BlankUnitMessage(kAskRegionStatusType));
    if (told != kAllTold) SendNow(track, BlankUnitMessage(kDriverControlType));
    SetActiveWindow(OpenUnitWindow(track, kWindow));
}

}  // namespace

void RegisterMovementWindow() {
    RegisterTrackCommand({kMovementControlButton, TrackCommand::Needs::Track, AskMovementControl});
    std::vector<UnitButton> buttons = {
        {IDOK, Send}, {kGroupButton, SendToGroup}, {kDirectSmsButton, OpeningDialog("DIRECTSMSSETTINGS")}};
    // An event is transmitted either plainly or as an alert.
    for (const int box : {1171, 1175, 1179})
        buttons.insert(buttons.end(), {Clearing(box, box + 1), Clearing(box + 1, box)});
    RegisterUnitDialog({.name = kWindow, .scope = UnitDialogScope::OneUnit, .open = Open, .buttons = buttons});
    SetUnitMessageHandler(kDriverControlType, kLength, HandleMovementReport);
    SetUnitMessageHandler(kRegionStatusType, kRegionStatusLength, HandleRegionStatusReport);
}
