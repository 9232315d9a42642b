// CDPDSETTINGS: the four addresses of the centre to which a unit reports.
#include "model/track_tables.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/queue.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"
#include "unitcommands/unit_picker.h"

namespace {

constexpr char kWindow[] = "CDPDSETTINGS";
constexpr size_t kLength = 26;
constexpr int kSendButton = 265, kGroupButton = 266;

constexpr Field kFields[] = {AddressField(1411, 10), AddressField(1412, 14), AddressField(1413, 18),
                             AddressField(1414, 22)};

void Send(HWND window, int track) {
    UnitMessage command = BlankUnitMessage(kCentreAddressesType, kLength);
    if (!ReadForm(window, kFields, command)) return;
    if (gTracks[track].kind == kDataLinkTrack && !ConfirmAirTimeCost(AirTimeWarning::IpAddresses)) return;
    if (SendNow(track, command)) LogQueuedUnitMessage(command, AckPattern(kCentreAddressesType));
}

void SendToGroup(HWND window, int) {
    UnitMessage command = BlankUnitMessage(kCentreAddressesType, kLength);
    if (!ReadForm(window, kFields, command)) return;
    PickUnits(window,
              {"BROADCASTZPUCAPTUR", kCentreAddressesType, AirTimeWarning::GroupIpAddresses, SendingNow(command)});
}

void ShowUnitAddresses(int, const UnitMessageView& report, int track) {
    FillRest(FindUnitWindow(track, kWindow), kFields, report);
}

}  // namespace

void RegisterAddressesWindow() {
    RegisterUnitDialog({.name = kWindow,
                        .open = Asking(kCentreAddressesType),
                        .buttons = {{kSendButton, Send}, {kGroupButton, SendToGroup}}});
    SetAnswerHandler(kCentreAddressesType, kLength, ShowUnitAddresses);
}
