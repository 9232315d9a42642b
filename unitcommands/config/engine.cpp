// ENGINECONFIG1708 and ENGINECONFIG1939: the limits by which a unit watches the engine, for the two engine buses.
#include "model/formats.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/report_fields.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kJ1708Window[] = "ENGINECONFIG1708", kJ1939Window[] = "ENGINECONFIG1939";
constexpr size_t kJ1708Length = 40, kJ1939Length = 44, kExtendedLength = 54;

enum Page { kSpeed, kBrake, kLiquid, kRpm, kGeneral };
constexpr const char* kPages[] = {"ENGINECONFIGSPEED", "ENGINECONFIGBRAKE", "ENGINECONFIGLIQUID", "ENGINECONFIGRPM",
                                  "ENGINECONFIGGENERAL"};

constexpr int kTabs = 2104, kSendButton = 226, kGroupButton = 1401, kAverageSpeed = 1403, kMaxSpeed = 1923;
constexpr int kBrakingUnit = 1915, kSpeedUnits[] = {1916, 1917, 1918, 1919}, kPressureUnits[] = {2270, 2271};

using PageFields = std::array<std::vector<Field>, std::size(kPages)>;

bool InMiles() {
    return gDistanceUnit != 'K';
}

// The records hold kilometres per hour.
Field Speed(int control, size_t offset, double shownPerKilometre = kMilesPerKilometre) {
    return InMiles() ? U8Field(control, offset).InStepsOf(shownPerKilometre, "%.1lf")
                     : U8Field(control, offset).InStepsOf(1, "%d");
}

Field OilPressure(int control, size_t offset, size_t length) {
    constexpr double kKilopascalsPerPsi = 6.9;
    if (length == kJ1939Length) return U8Field(control, offset);
    return U8Field(control, offset).InStepsOf(InMiles() ? 4 / kKilopascalsPerPsi : 4, "%.0lf").RoundedDown();
}

Field Voltage(int control, size_t offset) {
    return U8Field(control, offset).InStepsOf(0.2, "%.1lf");
}

PageFields FieldsOf(size_t length) {
    constexpr double kFeetPerSecondPerKmh = 1 / 1.09728;
    PageFields pages;
    const auto add = [&](Page page, std::initializer_list<Field> more) { pages[page].insert(pages[page].end(), more); };
    add(kSpeed, {Speed(1411, 10), Speed(1412, 11), U8Field(1413, 12), Speed(1420, 21), U8Field(1421, 22),
                 Speed(1422, 23), U16Field(1423, 24), U8Field(1424, 26)});
    add(kBrake, {Speed(1417, 18), U8Field(1418, 19), U8Field(1419, 20), Speed(1425, 27, kFeetPerSecondPerKmh)});
    add(kRpm, {U8Field(1416, 13), U16Field(1414, 14), U16Field(1415, 16), U16Field(1426, 28), U8Field(1427, 30)});
    add(kGeneral, {U16Field(1428, 34)});
    if (length == kJ1708Length) {
        add(kSpeed, {CheckField(kMaxSpeed, 31, 0), U8Field(1429, 32)});
        add(kLiquid, {U8Field(1409, 33), U8Field(1410, 36)});
        return pages;
    }
    add(kSpeed, {U8Field(1429, 31), CheckField(kMaxSpeed, 32, 7)});
    add(kBrake, {CheckField(1168, 33, 7), BitsField(2119, 40, 0, 7)});
    add(kLiquid, {BitsField(1409, 32, 0, 7), BitsField(2123, 33, 0, 7), OilPressure(2126, 36, length),
                  OilPressure(2127, 37, length), U8Field(2120, 38), BitsField(2121, 42, 0, 7)});
    add(kGeneral, {Voltage(1431, 41), Voltage(1432, 43)});
    if (length == kExtendedLength) {
        add(kLiquid, {U8Field(1410, 44), U8Field(1411, 45)});
        add(kSpeed, {U8Field(1430, 46)});
    }
    return pages;
}

// The pages have the fields of all three records; only those of this one can be used.
void FillPage(HWND page, FieldTable fields, const UnitMessageView& record) {
    for (const HWND control : ChildWindows(page)) {
        const int id = GetDlgCtrlID(control);
        const bool isField = GetClassName(control) == "EDIT";
        if (isField) SetWindowText(control, "");
        if (isField || (id > 0 && id != kAverageSpeed && GetClassName(control) == "BUTTON"))
            EnableWindow(control, std::ranges::count(fields, id, &Field::control));
    }
    FillForm(page, fields, record);
    CheckDlgButton(page, kAverageSpeed, !IsDlgButtonChecked(page, kMaxSpeed));
    for (const int id : kSpeedUnits) SetDlgItemText(page, id, InMiles() ? "MPH" : Translate("KM/H"));
    SetDlgItemText(page, kBrakingUnit, InMiles() ? "F/S/S" : Translate("KM/H/S"));
    for (const int id : kPressureUnits)
        SetDlgItemText(page, id, InMiles() && record.size() == kExtendedLength ? "PSI" : "kPa");
}

// What the window was filled by: the units of distance may be changed while it is open.
size_t gRecordLength = 0;
PageFields gFields;

void FillEngineConfigDialog(int port, const UnitMessageView& record, int track) {
    if (IsFromOtherUnit(port, record, track) || !TakeAnswer(track, kEngineType)) return;
    const char* name = record.size() == kJ1939Length ? kJ1939Window : kJ1708Window;
    const HWND window = OpenInPlaceOf({kJ1708Window, kJ1939Window}, track, name);
    if (!window) return;
    gRecordLength = record.size();
    gFields = FieldsOf(gRecordLength);
    for (size_t i = 0; i < gFields.size(); ++i) FillPage(PageOf(window, kPages[i]), gFields[i], record);
}

std::optional<UnitMessage> BuildEngineConfigRecord(HWND window) {
    UnitMessage record = BlankUnitMessage(kEngineType, gRecordLength);
    for (size_t i = 0; i < gFields.size(); ++i)
        if (!ReadPage(window, kTabs, kPages, i, gFields[i], record)) return {};
    return record;
}

void Open(HWND window, int) {
    CreatePages(window, kTabs, kPages);
}

void Send(HWND window, int track) {
    if (const std::optional<UnitMessage> record = BuildEngineConfigRecord(window)) SendNow(track, *record);
}

void SendToGroup(HWND window, int) {
    const std::optional<UnitMessage> record = BuildEngineConfigRecord(window);
    if (!record) return;
    CloseUnitWindow(window);
    PickUnits(gMainWindow, {.name = "BROADCASTZPUENGINECONFIG", .ackType = kEngineType, .send = SendingNow(*record)});
}

bool OnMessage(HWND window, int, UINT message, WPARAM, LPARAM lParam) {
    return TurnPages(window, kTabs, kPages, message, lParam);
}

}  // namespace

void RegisterEngineConfigWindows() {
    for (const char* name : {kJ1708Window, kJ1939Window}) {
        RegisterUnitDialog({.name = name,
                            .scope = UnitDialogScope::OneUnit,
                            .open = Open,
                            .buttons = {{kSendButton, Send}, {kGroupButton, SendToGroup}},
                            .other = OnMessage});
    }
    for (const size_t length : {kJ1708Length, kJ1939Length, kExtendedLength})
        SetUnitMessageHandler(kEngineType, length, FillEngineConfigDialog, RowCondition::EngineConfigAwaited);
}
