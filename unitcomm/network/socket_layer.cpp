// The start and end of networking.
#include "unitcomm/network/socket_layer.h"

#include "gateway/link.h"
#include "model/network_config.h"
#include "model/track_tables.h"
#include "platform/socket_queue.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

constexpr uint16_t kBroadcastPort = 18773;
constexpr std::string_view kLogOutPacket("\x09\x00", 2);

}  // namespace

void LoadWinsock() {
    LoadNetworkConfig();
    LoadAuthorizedAddresses();
    gBroadcastSocket = OpenUdpSocket({kAnyAddress, kBroadcastPort});
}

void CloseNetwork() {
    SaveAuthorizedAddresses();
    SaveNetworkConfig();
    DrainSocketQueue(gUnitIpServerSocket);
    // Through the queue: sent past it, the two bytes could land inside a half-sent packet.
    SendToGateway(kLogOutPacket);
    CloseSubClients();
    for (SOCKET* socket : {&gUnitIpServerSocket, &gInMarSatStationSocket, &gGatewaySocket, &gBroadcastSocket})
        CloseSocketGracefully(*socket);
    for (TrackActivity& activity : gTrackActivity) CloseSocketGracefully(activity.unitSocket);
}
