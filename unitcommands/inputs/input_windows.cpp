// INPUTSTATUS and INPUTSETTINGS, each with its twins for the two larger units.
#include "unitcommands/inputs/input_windows.h"

#include "alerts/events/unit_events.h"
#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

// The settings, reported or sent, hold two bits for each input from byte 10 on, and behind them the three options.
struct UnitModel {
    int inputs;
    const char* statusTemplate;
    const char* settingsTemplate;
    size_t settingsLength;
};
constexpr UnitModel kModels[] = {
    {8, "INPUTSTATUS", "INPUTSETTINGS", 14},
    {17, "INPUT4000STATUS", "INPUT4000SETTINGS", 16},
    {24, "INPUT4500STATUS", "INPUT4500SETTINGS", 18},
};

constexpr int kGroupButton = 3, kOdometerButton = 1553, kPulserButton = 2237;
constexpr int kIgnitionItem = 1337, kFirstInputText = 2097, kIgnitionText = 2130;
constexpr int kStoreEventBox = 1512, kHistoryBox = 1513, kSendEventBox = 1514, kSendAlertBox = 1515;
constexpr int kOptionBoxes[] = {kStoreEventBox, kHistoryBox, kSendEventBox};

// The check boxes of the status windows, and the combos of the settings.
constexpr int kInputItems[] = {1329, 1330, 1331, 1332, 1334, 1335, 1336, 2077, 1338, 1339, 1340, 1341,
                               1342, 1343, 1344, 1345, 1350, 1351, 1353, 1354, 1355, 1356, 1357};

constexpr const char* kReactions[] = {"Never", "Upon Activation", "Upon Deactivation", "Upon Change"};

int ItemOf(const UnitModel& model, int input) {
    return input == model.inputs - 1 ? kIgnitionItem : kInputItems[input];
}

// One window of each of the two kinds is open at a time, whatever the model.
HWND FindAnyModel(const char* UnitModel::*kind) {
    for (const UnitModel& model : kModels)
        if (const HWND window = FindDialog(model.*kind)) return window;
    return nullptr;
}

HWND OpenInPlaceOfOthers(int track, const UnitModel& model, const char* UnitModel::*kind) {
    if (!FindUnitWindow(track, model.*kind)) CloseUnitWindow(FindAnyModel(kind));
    return OpenUnitWindow(track, model.*kind);
}

void ShowOdometer(HWND, int track) {
    PostIncomingMessage(
        Format("Odometer from Unit %s: %.2lf KM", gTracks[track].name, gTrackActivity[track].odometer * 0.001),
        kTransientMessage);
}

void SendPulser(HWND, int track) {
    constexpr std::string_view kText = "Rom+,Pulser";
    SendNow(track, ByteWriter{BlankUnitMessage(kPacketRelayType)}.U8(kText.size()).Bytes(kText).bytes);
}

std::vector<Field> SettingsFields(const UnitModel& model) {
    std::vector<Field> fields;
    int bit = 0;
    for (int input = 0; input < model.inputs; ++input, bit += 2)
        fields.push_back(ChoiceField(ItemOf(model, input), kUnitMessageHead, bit, 2));
    for (const int box : kOptionBoxes) fields.push_back(CheckField(box, kUnitMessageHead, bit++));
    return fields;
}

UnitMessage BuildInputsConfigCommand(HWND window, const UnitModel& model) {
    return FormCommand(window, SettingsFields(model), kInputSettingsType, model.settingsLength);
}

void OpenSettings(HWND window, const UnitModel& model) {
    for (const int button : {IDOK, kGroupButton}) EnableDlgItem(window, button, gUserIsAdmin);
    for (int input = 0; input < model.inputs; ++input)
        for (const char* reaction : kReactions)
            SendDlgItemMessage(window, ItemOf(model, input), CB_ADDSTRING, 0, Translate(reaction));
}

void SendSettings(HWND window, int track, const UnitModel& model) {
    const UnitMessage command = BuildInputsConfigCommand(window, model);
    if (!gUserIsAdmin || !ConfirmAirTimeCost(AirTimeWarning::InputSettings, track)) return;
    SendNow(track, command);
    CloseUnitWindow(window);
}

void SendSettingsToGroup(HWND window, const UnitModel& model) {
    if (!gUserIsAdmin) return;
    const UnitMessage command = BuildInputsConfigCommand(window, model);
    PickUnits(window, {.name = "BROADCASTINPUTSETTINGS",
                       .ackType = kInputSettingsType,
                       .warning = AirTimeWarning::GroupInputSettings,
                       .send = SendingNow(command)});
    CloseUnitWindow(window);
}

void HandleInputSettingsReport(int, const UnitMessageView& report, int track) {
    if (!MayShowUnit(FindAnyModel(&UnitModel::settingsTemplate), track)) return;
    const UnitModel& model = *std::ranges::find(kModels, report.size(), &UnitModel::settingsLength);
    FillForm(OpenInPlaceOfOthers(track, model, &UnitModel::settingsTemplate), SettingsFields(model), report);
}

}  // namespace

SwitchText InputText(int input, int count, bool active, StringLoader load) {
    const int record = 2 * input + !active;
    if (input < count - 1) return count == 8 ? gSwitchTexts1000[record] : gSwitchTexts[record];
    return {load(active ? kIgnitionOnEvent : kIgnitionOffEvent), count == 8 && gSwitchTexts1000[record].flagged};
}

void ShowInputStatusWindow(int track, int count) {
    OpenInPlaceOfOthers(track, *std::ranges::find(kModels, count, &UnitModel::inputs), &UnitModel::statusTemplate);
    RefreshInputStatusWindow(track);
}

void RefreshInputStatusWindow(int track) {
    const TrackActivity& activity = gTrackActivity[track];
    for (const UnitModel& model : kModels) {
        const HWND window = FindUnitWindow(track, model.statusTemplate);
        for (int input = 0; window && input < model.inputs; ++input) {
            const bool isIgnition = input == model.inputs - 1;
            const bool active = isIgnition ? activity.ignition : activity.inputStates >> input & 1;
            CheckDlgButton(window, ItemOf(model, input), active);
            SetDlgItemText(window, isIgnition ? kIgnitionText : kFirstInputText + input,
                           InputText(input, model.inputs, active).text);
        }
    }
}

void RegisterInputWindows() {
    for (const UnitModel& model : kModels) {
        RegisterUnitDialog(
            {.name = model.statusTemplate,
             .buttons = {{kOdometerButton, ShowOdometer}, {kPulserButton, SendPulser}, {IDOK, JustClose}}});
        RegisterUnitDialog({.name = model.settingsTemplate,
                            .open = [&](HWND window, int) { OpenSettings(window, model); },
                            .buttons = {{IDOK, [&](HWND window, int track) { SendSettings(window, track, model); }},
                                        {kGroupButton, [&](HWND window, int) { SendSettingsToGroup(window, model); }},
                                        Clearing(kSendEventBox, kSendAlertBox),
                                        Clearing(kSendAlertBox, kSendEventBox)}});
        SetAnswerHandler(kInputSettingsType, model.settingsLength, HandleInputSettingsReport);
    }
}
