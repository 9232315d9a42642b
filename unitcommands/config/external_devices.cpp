// EXTERNALDEVICE and EXTERNALDEVICE4000: what is plugged into a unit's one port, or into its four.
#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "model/unit_message.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/window.h"
#include "shell/ui/combo_items.h"
#include "shell/ui/list_window.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcommands/config/pages.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kOnePortWindow[] = "EXTERNALDEVICE", kFourPortWindow[] = "EXTERNALDEVICE4000";
constexpr size_t kOnePortLength = 12, kFourPortLength = 14;
constexpr int kSendButton = 265, kGroupButton = 3, kDeviceList = 155, kFirstPortCombo = 1329, kPorts = 4;

// A line of the file is a name, a blank and a code.
std::vector<std::pair<std::string, int>> ReadDevices(const char* file) {
    std::vector<std::pair<std::string, int>> devices;
    for (const std::string& line : LinesOf(file)) {
        std::string name;
        if (int code = 0; Scan(line, "%s %d", name, code) == 2) devices.emplace_back(name, code);
    }
    return devices;
}

void FillExternalDevices(int, const UnitMessageView& report, int track) {
    const HWND list = GetDlgItem(OpenInPlaceOf({kOnePortWindow, kFourPortWindow}, track, kOnePortWindow), kDeviceList);
    SendMessage(list, LB_RESETCONTENT);
    for (const auto& [name, code] : ReadDevices("devices.lst")) {
        const int row = AddListRow(list, name, code);
        if (code == report.u8(kUnitMessageHead)) SendMessage(list, LB_SETCURSEL, row);
    }
}

void FillExternalDevices4000(int, const UnitMessageView& report, int track) {
    const HWND window = OpenInPlaceOf({kOnePortWindow, kFourPortWindow}, track, kFourPortWindow);
    if (!window) return;
    ReportInUnitWindow(window) = report.bytes(kUnitMessageHead);
    const auto devices = ReadDevices("devices4000.lst");
    for (int port = 0; port < kPorts; ++port) {
        const HWND combo = GetDlgItem(window, kFirstPortCombo + port);
        SendMessage(combo, CB_RESETCONTENT);
        for (const auto& [name, code] : devices) AddComboItem(combo, name, code);
        SelectComboItem(combo, report.u8(kUnitMessageHead + port));
    }
}

// A port without a choice keeps its device, which the list may lack. The one port needs a choice.
std::optional<UnitMessage> ChosenDevices(HWND window) {
    if (GetDlgItem(window, kDeviceList)) {
        const std::optional<ListRow> row = RequiredRow(window, kDeviceList);
        if (!row) return {};
        return ByteWriter{BlankUnitMessage(kExternalDevicesType)}.U8(row->data).U8(0).bytes;
    }
    UnitMessage command = BlankUnitMessage(kExternalDevicesType, kFourPortLength);
    PutBytes(command, kUnitMessageHead, ReportInUnitWindow(window));
    for (int port = 0; port < kPorts; ++port) {
        const LPARAM code = SelectedComboNumber(GetDlgItem(window, kFirstPortCombo + port));
        if (code >= 0) command[kUnitMessageHead + port] = code;
    }
    return command;
}

void Send(HWND window, int track) {
    if (const std::optional<UnitMessage> command = ChosenDevices(window)) SendNow(track, *command);
}

void SendToGroup(HWND window, int) {
    const std::optional<UnitMessage> command = ChosenDevices(window);
    if (!command) return;
    PickUnits(window,
              {.name = "BROADCASTEXTERNALDEVICE", .ackType = kExternalDevicesType, .send = SendingNow(*command)});
}

}  // namespace

void RegisterExternalDeviceWindows() {
    for (const char* name : {kOnePortWindow, kFourPortWindow})
        RegisterUnitDialog({.name = name, .buttons = {{kSendButton, Send}, {kGroupButton, SendToGroup}}});
    SetAnswerHandler(kExternalDevicesType, kOnePortLength, FillExternalDevices);
    SetAnswerHandler(kExternalDevicesType, kFourPortLength, FillExternalDevices4000);
}
