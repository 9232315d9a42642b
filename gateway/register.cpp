// The gateway's rows in the program's tables.
#include "gateway/register.h"

#include "gateway/files/transfers.h"
#include "gateway/link.h"
#include "gateway/link_loss.h"
#include "gateway/login.h"
#include "gateway/packets.h"
#include "gateway/server_files.h"
#include "gateway/services.h"
#include "gateway/session.h"
#include "model/organisation.h"
#include "model/steps.h"
#include "model/track_tables.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/tool_bar.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

constexpr uint16_t kSubClientPort = 21954;

void RequestCoolingStates() {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        const bool inService = activity.linkState >= kLinkOnLine && activity.linkState <= kLinkPoweredOff;
        if (gTracks[track].kind == kGatewayTrack && activity.IsActive() && inService)
            SendGatewayCommand("Lupo,CoolStatusRequest," + gTracks[track].name);
    }
}

void RequestServerMap() {
    const GeoPoint southWest = MapPointAt({0, gViewHeight});
    const GeoPoint northEast = MapPointAt({gViewWidth, 0});
    SendGatewayPacket31(southWest.lat, southWest.lon, northEast.lat, northEast.lon, TruncateInt(gMapScale));
}

}  // namespace

void RegisterGateway() {
    SetCommand(kCmdConnect, ShowLoginDialog);
    SetCommand(kCmdDisconnect, LogoutFromGateway);
    SetCommand(kCmdSaveOnServer, SaveWorkOnServer);
    RegisterDialog("HISTORYCLIENTFOUND", ReplayDialogProc);
    SetMessageHandler(kMsgSocketEvent, [](WPARAM socket, LPARAM event) {
        HandleSocketNotification(static_cast<SOCKET>(socket), WSAGETSELECTEVENT(event));
    });

    SetMessageHandler(kMsgOpenLocalSocket, [](WPARAM, LPARAM) { OpenTcpSocketForPort(kSubClientPort); });
    SetPaintLayer(Layer::LinkLoss, DrawLinkLoss);

    SetStep(StartStep::ReadValidIps, ReadValidIps);
    SetStep(TickStep::Gateway, GatewayTick);
    SetStep(SettingsStep::RequestCoolingStates, RequestCoolingStates);
    SetStep(SettingsStep::RequestTemperatureText, RequestTemperatureText);
    SetStep(SettingsStep::RequestEventManagement, RequestEventManagement);
    SetStep(ViewStep::RequestServerMap, RequestServerMap);
    SetStep(QuitStep::LogOut, LogoutFromGateway);

    SetGatewayPacketHandler(PacketType::LoginAnswer, HandleLoginAnswer);
    SetGatewayPacketHandler(PacketType::FileData, HandleFileBlock);
    SetGatewayPacketHandler(PacketType::FileStored, HandleFileStored);
    RegisterTrackSetupPackets();
    RegisterTrafficPackets();
    RegisterGatewayTexts();
    RegisterServerNotifications();
    RegisterGatewayWindows();
}
