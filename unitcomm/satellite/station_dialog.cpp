// INMARSAT: the address of the InMarSat D+ station and our account there; connects and disconnects.
#include "base/scan.h"
#include "base/text.h"
#include "model/language.h"
#include "model/network_config.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resource.h"
#include "platform/socket_queue.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/ports/port_monitor.h"
#include "unitcomm/satellite/station.h"

namespace {

constexpr int kPasswordField = 192, kDisconnectButton = 214, kAccountField = 319, kConnectButton = 466,
              kAddressField = 1173, kPortCombo = 1174;
constexpr int kLongestAccountText = 10;
constexpr int kTextConnecting = 1224;
constexpr UINT kConnectEnded = WM_USER + 1;

SOCKET gConnectingSocket = INVALID_SOCKET;

void EnableButtons(HWND dialog) {
    const bool connected = InMarSatStationConnected();
    EnableDlgItem(dialog, kConnectButton, !connected && gConnectingSocket == INVALID_SOCKET);
    EnableDlgItem(dialog, kDisconnectButton, connected);
}

void Fill(HWND dialog) {
    for (const char* port : {"4433 (Secure)", "5544 (Standard)"})
        SendDlgItemMessage(dialog, kPortCombo, CB_ADDSTRING, 0, port);
    const SocketAddress station = gNetworkConfig.stationAddress;
    const std::string port = std::to_string(station.port);
    if (station.address == kAnyAddress)
        SendDlgItemMessage(dialog, kPortCombo, CB_SETCURSEL, 0);
    else if (SendDlgItemMessage(dialog, kPortCombo, CB_SELECTSTRING, -1, port + " ") == CB_ERR)
        SetDlgItemText(dialog, kPortCombo, port);
    SetDlgItemText(dialog, kAddressField, FormatIpAddress(station.address));
    SetDlgItemText(dialog, kAccountField, gNetworkConfig.stationAccount);
    SetDlgItemText(dialog, kPasswordField, gNetworkConfig.stationPassword);
    for (const int id : {kAccountField, kPasswordField})
        SendDlgItemMessage(dialog, id, EM_LIMITTEXT, kLongestAccountText);
    EnableButtons(dialog);
}

bool Refuse(HWND dialog, const std::string& text, int field) {
    MessageBox(dialog, text, "", MB_ICONWARNING);
    SetFocus(GetDlgItem(dialog, field));
    return false;
}

bool SaveInMarSatSettings(HWND dialog) {
    const auto address = ParseIpAddress(Trimmed(GetDlgItemText(dialog, kAddressField)));
    if (!address) return Refuse(dialog, "The IPAddress is incorrect", kAddressField);
    int port = 0;
    Scan(GetDlgItemText(dialog, kPortCombo), "%d", port);
    if (port < 1 || port > UINT16_MAX) return Refuse(dialog, "The Port is incorrect", kPortCombo);
    gNetworkConfig.stationAddress = {*address, uint16_t(port)};
    gNetworkConfig.stationAccount = GetDlgItemText(dialog, kAccountField);
    gNetworkConfig.stationPassword = GetDlgItemText(dialog, kPasswordField);
    return SaveNetworkConfig() || Refuse(dialog, Translate("The settings could not be saved."), IDOK);
}

void EndConnect(HWND dialog, bool connected) {
    CloseAlarmUserWindow();
    if (!connected) {
        CloseSocketGracefully(gConnectingSocket);
        EnableButtons(dialog);
        Refuse(dialog, "This InMarSat address is not reachable", kAddressField);
        return;
    }
    WSAAsyncSelect(gConnectingSocket, dialog, kConnectEnded, 0);
    std::swap(gInMarSatStationSocket, gConnectingSocket);
    PostIncomingMessage("Connected to the InMarSat D+ station", kTransientMessage);
    EndDialog(dialog, IDOK);
}

// The program goes on meanwhile: an address that does not answer must not hold up the alarms.
void Connect(HWND dialog) {
    if (!SaveInMarSatSettings(dialog)) return;
    gConnectingSocket = OpenTcpSocket();
    if (gConnectingSocket == INVALID_SOCKET) {
        Refuse(dialog, "There are no more available sockets", kConnectButton);
    } else if (StartConnect(gConnectingSocket, gNetworkConfig.stationAddress)) {
        WSAAsyncSelect(gConnectingSocket, dialog, kConnectEnded, FD_CONNECT);
        PostMainWindowText(LoadResString(kTextConnecting), kTransientMessage);
        EnableButtons(dialog);
    } else {
        EndConnect(dialog, false);
    }
}

void Disconnect(HWND dialog) {
    DisconnectInMarSatStation();
    EnableButtons(dialog);
}

}  // namespace

INT_PTR InMarSatDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) Fill(dialog);
    if (message == kConnectEnded) EndConnect(dialog, WSAGETSELECTERROR(lParam) == 0);
    if (message == WM_DESTROY) CloseSocketGracefully(gConnectingSocket);
    if (message != WM_COMMAND) return message == WM_INITDIALOG;
    const int id = LOWORD(wParam);
    if (id == kConnectButton) Connect(dialog);
    if (id == kDisconnectButton) Disconnect(dialog);
    if (id == IDCANCEL || (id == IDOK && SaveInMarSatSettings(dialog))) EndDialog(dialog, id);
    return TRUE;
}
