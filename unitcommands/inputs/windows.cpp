// INPUTSTATUS and INPUTSETTINGS, each with its twins for the two larger units.
#include "unitcommands/inputs/windows.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/language.h"
#include "model/login_steps.h"
#include "model/operator.h"
#include "model/track_tables.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/view/messages.h"
#include "tracks/unit_requests.h"
#include "unitcommands/register.h"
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

constexpr int kTrackName = 150, kGroupButton = 3, kOdometerButton = 1553, kPulserButton = 2237;
constexpr int kIgnitionItem = 1337, kFirstInputText = 2097, kIgnitionText = 2130;
constexpr int kStoreEventBox = 1512, kHistoryBox = 1513, kSendEventBox = 1514, kSendAlertBox = 1515;
constexpr int kOptionBoxes[] = {kStoreEventBox, kHistoryBox, kSendEventBox};

// The check boxes of the status windows, and the combos of the settings.
constexpr int kInputItems[] = {1329, 1330, 1331, 1332, 1334, 1335, 1336, 2077, 1338, 1339, 1340, 1341,
                               1342, 1343, 1344, 1345, 1350, 1351, 1353, 1354, 1355, 1356, 1357};

constexpr const char* kReactions[] = {"Never", "Upon Activation", "Upon Deactivation", "Upon Change"};

constexpr int kIgnitionOffText = 1197, kIgnitionOnText = 1198;
constexpr int kUnitAirTimeWarning = 5, kGroupAirTimeWarning = 17;

struct UnitWindow {
    HWND dialog = nullptr;
    int track = -1;
    const UnitModel* model = nullptr;

    void Open(const char* name, int unit, const UnitModel& unitModel) {
        if (dialog && track == unit && model == &unitModel) return;
        DestroyWindow(dialog);
        *this = {CreateRegisteredDialog(name, gMainWindow, unit), unit, &unitModel};
        SetDlgItemText(dialog, kTrackName, gTracks[unit].name);
    }
    int ItemOf(int input) const { return input == model->inputs - 1 ? kIgnitionItem : kInputItems[input]; }
};

UnitWindow gStatus, gSettings;

void SendPulser(int track) {
    constexpr std::string_view kText = "Rom+,Pulser";
    SendToUnit(track, ByteWriter{BlankUnitMessage(kPacketRelayType)}.U8(kText.size()).Bytes(kText).bytes);
}

INT_PTR OdometerDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0, track = gStatus.track;
    if (id == kOdometerButton && IsTrack(track))
        PostIncomingMessage(
            Format("Odometer from Unit %s: %.2lf KM", gTracks[track].name, gTrackActivity[track].odometer * 0.001),
            kTransientMessage);
    if (id == kPulserButton && IsTrack(track)) SendPulser(track);
    if (id == IDOK || id == IDCANCEL) DestroyWindow(dialog);
    if (message == WM_DESTROY) gStatus = {};
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

UnitMessage BuildInputsConfigCommand() {
    uint64_t bits = 0;
    int next = 0;
    for (int input = 0; input < gSettings.model->inputs; ++input, next += 2)
        bits |=
            uint64_t(std::max<LRESULT>(SendDlgItemMessage(gSettings.dialog, gSettings.ItemOf(input), CB_GETCURSEL), 0))
            << next;
    for (const int box : kOptionBoxes) bits |= uint64_t{IsDlgButtonChecked(gSettings.dialog, box)} << next++;
    return ByteWriter{BlankUnitMessage(kInputSettingsType)}
        .Unsigned(bits, gSettings.model->settingsLength - kUnitMessageHead)
        .bytes;
}

bool AcceptsAirTime(int warning) {
    return !IsDialogRegistered("AIRTIME") || RegisteredDialogBox("AIRTIME", gMainWindow, warning) != 0;
}

void SendSettings(HWND dialog, bool toGroup) {
    const UnitMessage command = BuildInputsConfigCommand();
    const int track = gSettings.track;
    if (!IsTrack(track)) return;
    const bool costsAirTime = toGroup || gTracks[track].kind == kGatewayTrack;
    if (costsAirTime && !AcceptsAirTime(toGroup ? kGroupAirTimeWarning : kUnitAirTimeWarning)) return;
    if (gSettings.dialog != dialog) return;  // the log-in ended meanwhile
    if (toGroup)
        PickUnits("BROADCASTINPUTSETTINGS", dialog, [&](int unit) { SendToUnit(unit, command); });
    else
        SendToUnit(track, command);
    DestroyWindow(dialog);
}

INT_PTR InputSettingsDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const int id = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (message == WM_INITDIALOG)
        for (const int button : {IDOK, kGroupButton}) EnableDlgItem(dialog, button, gUserIsAdmin);
    if (id == kSendEventBox || id == kSendAlertBox)
        CheckDlgButton(dialog, id == kSendEventBox ? kSendAlertBox : kSendEventBox, false);
    if ((id == IDOK || id == kGroupButton) && gUserIsAdmin) SendSettings(dialog, id == kGroupButton);
    if (id == IDCANCEL) DestroyWindow(dialog);
    if (message == WM_DESTROY) gSettings = {};
    return message == WM_INITDIALOG || message == WM_COMMAND;
}

}  // namespace

SwitchText InputText(int input, int count, bool active, StringLoader load) {
    const int record = 2 * input + !active;
    if (input < count - 1) return count == 8 ? gSwitchTexts1000[record] : gSwitchTexts[record];
    return {load(active ? kIgnitionOnText : kIgnitionOffText), count == 8 && gSwitchTexts1000[record].flagged};
}

void ShowInputStatusWindow(int track, int count, bool asked) {
    if (gStatus.dialog && gStatus.track != track && !asked) return;
    const UnitModel& model = *std::ranges::find(kModels, count, &UnitModel::inputs);
    gStatus.Open(model.statusTemplate, track, model);
    RefreshInputStatusWindow(track);
}

void RefreshInputStatusWindow(int track) {
    if (!gStatus.dialog || gStatus.track != track) return;
    const int count = gStatus.model->inputs;
    for (int input = 0; input < count; ++input) {
        const bool isIgnition = input == count - 1;
        const bool active =
            isIgnition ? gTrackActivity[track].ignition : gTrackActivity[track].inputStates >> input & 1;
        CheckDlgButton(gStatus.dialog, gStatus.ItemOf(input), active);
        SetDlgItemText(gStatus.dialog, isIgnition ? kIgnitionText : kFirstInputText + input,
                       InputText(input, count, active).text);
    }
}

void ShowInputSettingsWindow(int track, const UnitMessageView& report) {
    if (gSettings.dialog && gSettings.track != track) return;
    const UnitModel& model = *std::ranges::find(kModels, report.size(), &UnitModel::settingsLength);
    gSettings.Open(model.settingsTemplate, track, model);
    uint64_t bits = ByteReader(report.bytes(kUnitMessageHead)).Unsigned(report.size() - kUnitMessageHead);
    for (int input = 0; input < model.inputs; ++input, bits >>= 2) {
        const HWND combo = GetDlgItem(gSettings.dialog, gSettings.ItemOf(input));
        SendMessage(combo, CB_RESETCONTENT);
        for (const char* reaction : kReactions) SendMessage(combo, CB_ADDSTRING, 0, Translate(reaction));
        SendMessage(combo, CB_SETCURSEL, bits & 3);
    }
    for (const int box : kOptionBoxes) {
        CheckDlgButton(gSettings.dialog, box, bits & 1);
        bits >>= 1;
    }
}

void RegisterInputWindows() {
    for (const UnitModel& model : kModels) {
        RegisterDialog(model.statusTemplate, OdometerDlgProc);
        RegisterDialog(model.settingsTemplate, InputSettingsDialogProc);
    }
    SetStep(EndLoginStep::CloseInputWindows, [] {
        DestroyWindow(gStatus.dialog);
        DestroyWindow(gSettings.dialog);
    });
}
