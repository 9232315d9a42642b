// TEMPCONFIG and TEMPHUMICONFIG: the limits of a unit's sensors, one sensor at a time.
#include <utility>

#include "base/scan.h"
#include "gateway/services.h"
#include "integration/plugins/temperatures.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/startup/config.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr int kSendButton = 226, kGroupButton = 1401, kSensorCombo = 1393, kSensorNumber = 319;

// Byte 10 has the storage period below the count of sensors; their entries follow from byte 12.
constexpr size_t kFirstEntry = 12;
constexpr Field kPeriod[] = {BitsField(1822, 10, 0, 4).Plus(5)};
constexpr Field kCount = BitsField(0, 10, 4, 4);

// An entry begins with the boxes store, transmit and repeat, for heat and then for cold.
constexpr Field kHeat = SignedField(1829, 2, 16).InStepsOf(0.1, "%.1lf");
constexpr Field kCold = SignedField(1830, 4, 16).InStepsOf(0.1, "%.1lf");
constexpr Field kTemperatureFields[] = {
    CheckField(1823, 0, 0), CheckField(1825, 0, 1), CheckField(1827, 0, 2), kHeat,
    CheckField(1824, 0, 3), CheckField(1826, 0, 4), CheckField(1828, 0, 5), kCold,
    U8Field(1831, 6),       U8Field(1832, 7),       U8Field(1833, 8),       U8Field(1834, 9),
};
constexpr Field kHumid = U8Field(1841, 10), kDry = U8Field(1842, 11);
constexpr Field kHumidityFields[] = {
    CheckField(1835, 0, 10), CheckField(1837, 0, 11), CheckField(1839, 0, 12), kHumid,
    CheckField(1836, 0, 13), CheckField(1838, 0, 14), CheckField(1840, 0, 15), kDry,
    U8Field(1843, 12),       U8Field(1844, 13),       U8Field(1845, 14),       U8Field(1846, 15),
};

struct Form {
    const char* name;
    size_t entryLength;
    Field number;
    FieldTable moreFields;
};
constexpr Form kTemperatureForm{"TEMPCONFIG", 10, BitsField(kSensorNumber, 0, 6, 6), {}};
constexpr Form kHumidityForm{"TEMPHUMICONFIG", 16, BitsField(kSensorNumber, 0, 6, 4), kHumidityFields};

// Of the one open window.
struct Sensors {
    const Form* form = nullptr;
    std::vector<UnitMessage> entries;
    size_t shown = 0;
    std::vector<PluginTempRange> sentRanges;  // until the unit acknowledges them
} gSensors;

void ShowEntry(HWND window, size_t index) {
    const Form& form = *gSensors.form;
    gSensors.shown = index;
    for (const FieldTable fields : {FieldTable(kTemperatureFields), form.moreFields, FieldTable(&form.number, 1)})
        FillForm(window, fields, gSensors.entries[index]);
}

bool StoreEntry(HWND window) {
    const Form& form = *gSensors.form;
    UnitMessage& entry = gSensors.entries[gSensors.shown];
    const bool hasNumber = gClientMode && !GetDlgItemText(window, kSensorNumber).empty();
    return ReadForm(window, kTemperatureFields, entry) && ReadForm(window, form.moreFields, entry) &&
           (!hasNumber || ReadForm(window, {&form.number, 1}, entry));
}

std::vector<PluginTempRange> Ranges() {
    std::vector<PluginTempRange> ranges;
    for (const UnitMessage& entry : gSensors.entries) {
        ranges.push_back({uint32_t(StoredValue(gSensors.form->number, entry)), StoredValue(kCold, entry) * 0.1,
                          StoredValue(kHeat, entry) * 0.1, uint32_t(StoredValue(kDry, entry)),
                          uint32_t(StoredValue(kHumid, entry))});
    }
    return ranges;
}

// The fields of an entry stand in the order of the table.
void SendAuditLines(const std::string& name) {
    if (gSensors.entries.size() == 1) SendGatewayCommand(Format("Audit,PT,%s,1;0,2;3,3;3,4;3,5;3,6;3,7;3", name));
    std::string line = Format("Audit,CFG,%s,", name);
    for (size_t i = 0; i < gSensors.entries.size(); ++i) {
        line += std::to_string(i + 1);
        for (const Field& field : kTemperatureFields)
            line += Format(";%d", StoredValue(field, gSensors.entries[i]) / (field.scale == 1 ? 1 : 10));
        line += ',';
    }
    SendGatewayCommand(line);
}

// Also tells the gateway, or the refrigeration plug-in, what is about to be sent.
std::optional<UnitMessage> PrepareCommand(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kTemperatureSettingsType, kFirstEntry);
    if (gSensors.entries.empty() || !StoreEntry(window) || !ReadForm(window, kPeriod, command)) return {};
    if (!HasServingPort(track)) return {};
    StoreValue(kCount, command, gSensors.entries.size());
    for (const UnitMessage& entry : gSensors.entries) command.insert(command.end(), entry.begin(), entry.end());
    if (gSensors.form == &kTemperatureForm)
        SendAuditLines(gTracks[track].name);
    else
        SetTempHumiRange(track, Ranges());
    return command;
}

void Send(HWND window, int track) {
    const std::optional<UnitMessage> command = PrepareCommand(window, track);
    if (command && SendNow(track, *command)) gSensors.sentRanges = Ranges();
}

void SendToGroup(HWND window, int track) {
    const std::optional<UnitMessage> command = PrepareCommand(window, track);
    if (!command) return;
    CloseUnitWindow(window);
    PickUnits(gMainWindow,
              {.name = "BROADCASTTEMPCONFIG", .ackType = kTemperatureSettingsType, .send = [command](int unit) {
                   QueueUnitMessage(*command, AckPattern(kTemperatureSettingsType), unit);
               }});
}

// This plug-in counts the sensors from 1 and knows no humidity.
void TellConfirmedRanges(HWND, int track) {
    std::vector<PluginTempRange> ranges = std::exchange(gSensors.sentRanges, {});
    for (uint32_t i = 0; i < ranges.size(); ++i) ranges[i] = {i + 1, ranges[i].cold, ranges[i].heat, 0, 0};
    if (!ranges.empty()) SetTempHumiRange(track, ranges, "Bractoni");
}

bool OnMessage(HWND window, int, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_COMMAND || wParam != MAKEWPARAM(kSensorCombo, CBN_SELCHANGE)) return false;
    const size_t chosen = SendDlgItemMessage(window, kSensorCombo, CB_GETCURSEL);
    if (chosen >= gSensors.entries.size()) return false;
    if (StoreEntry(window))
        ShowEntry(window, chosen);
    else
        SendDlgItemMessage(window, kSensorCombo, CB_SETCURSEL, gSensors.shown);
    return true;
}

void HandleTemperatureConfigReport(int, const UnitMessageView& report, int track) {
    const size_t count = StoredValue(kCount, report);
    const Form& form =
        report.size() == kFirstEntry + count * kHumidityForm.entryLength ? kHumidityForm : kTemperatureForm;
    if (count == 0 || report.size() != kFirstEntry + count * form.entryLength) return;
    for (const Form& older : {kTemperatureForm, kHumidityForm}) {
        if (!MayShowUnit(FindDialog(older.name), track)) return;
        CloseUnitWindow(FindDialog(older.name));
    }
    const HWND window = OpenUnitWindow(track, form.name);
    gSensors.form = &form;
    for (size_t i = 0; i < count; ++i) {
        gSensors.entries.push_back(
            UnitMessageView(report.bytes(kFirstEntry + i * form.entryLength, form.entryLength)).copy());
        SendDlgItemMessage(window, kSensorCombo, CB_ADDSTRING, 0, std::to_string(i + 1));
    }
    SendDlgItemMessage(window, kSensorCombo, CB_SETCURSEL, 0);
    EnableDlgItem(window, kSensorNumber, gClientMode);
    FillForm(window, kPeriod, report);
    ShowEntry(window, 0);
}

}  // namespace

void RegisterTemperatureWindows() {
    for (const char* name : {kTemperatureForm.name, kHumidityForm.name}) {
        RegisterUnitDialog({.name = name,
                            .scope = UnitDialogScope::OneUnit,
                            .buttons = {{kSendButton, Send}, {kGroupButton, SendToGroup}},
                            .other = OnMessage,
                            .close = [](HWND, int) { gSensors = {}; },
                            .acknowledged = TellConfirmedRanges});
    }
    SetAnswerHandler(kTemperatureSettingsType, kFirstEntry, HandleTemperatureConfigReport);
}
