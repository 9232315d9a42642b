// COMWIFICONFIG: the network through which a unit's communication module reaches the server.
#include "base/scan.h"
#include "model/language.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "shell/ui/field_helpers.h"
#include "shell/windows/unit_windows.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcommands/field_table.h"
#include "unitcommands/register.h"
#include "unitcommands/unit_command.h"

namespace {

constexpr int kSendButton = 226, kServer = 1707, kNetworkName = 1709, kKey = 1710;
constexpr int kNoNetworkNameText = 1247, kNoKeyText = 1248;

constexpr Field kServerField[] = {AddressField(kServer, 0)};

int gCommandCount = 0;

void Open(HWND window, int) {
    SendDlgItemMessage(window, kNetworkName, EM_LIMITTEXT, 10);
    SendDlgItemMessage(window, kKey, EM_LIMITTEXT, 30);
}

void Send(HWND window, int track) {
    UnitMessage server(4);
    if (!ReadForm(window, kServerField, server)) return;
    const std::string network = GetDlgItemText(window, kNetworkName), key = GetDlgItemText(window, kKey);
    if (network.empty()) return RefuseField(window, kNetworkName, LoadResString(kNoNetworkNameText));
    if (key.empty()) return RefuseField(window, kKey, LoadResString(kNoKeyText));
    QueuePacketRelayText(track,
                         Format("CoM,WiFiConfig,%d,%s,%s,%s", gCommandCount++, IpAddressText(server), network, key));
    CloseUnitWindow(window);
}

}  // namespace

void RegisterWiFiWindow() {
    RegisterUnitDialog({.name = "COMWIFICONFIG", .open = Open, .buttons = {{kSendButton, Send}}});
}
