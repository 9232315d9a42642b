// Reads the gateway socket, hands the packets to their handlers, and keeps the link alive.
#include "gateway/link.h"

#include <map>
#include <utility>

#include "gateway/packets.h"
#include "gateway/protocol.h"
#include "mapengine/map_file.h"
#include "model/login_state.h"
#include "platform/clock.h"
#include "platform/socket_queue.h"
#include "shell/main_window/main_window.h"
#include "shell/windows/traffic_log.h"

namespace {

// Packets get so much time between two ticks. The rest of a flood waits in the socket, and the window stays alive.
constexpr DWORD kReceiveMsPerTick = 30;

struct Link {
    PacketStream input{Sender::Server};
    DWORD lastSent = GetTickCount();
    DWORD lastReceived = GetTickCount();
    DWORD receiveMs = 0;  // used since the last tick
    bool closed = false;  // by the peer; acted on behind the packets that came before
};

std::map<PacketType, GatewayPacketHandler> gHandlers;
Link gLink;

// False when nothing more has come.
bool ReadSocket() {
    char buffer[1 << 16];
    const int count = ReceiveFromSocket(gGatewaySocket, buffer, sizeof buffer);
    if (count <= 0) {
        if (count == 0 || LastSocketError() == SocketError::Broken) gLink.closed = true;
        return false;
    }
    gTcpBytesIn += count;
    gLink.lastReceived = GetTickCount();
    gLink.input.Append({buffer, static_cast<size_t>(count)});
    return true;
}

// Handles packets until none is left or the time is used up. False when the link has come to its end.
bool HandlePackets() {
    const ScopedSteadyMapFiles steadyMap;
    const ScopedLogBatch logBatch;
    const DWORD start = GetTickCount() - gLink.receiveMs;
    while (gGatewaySocket != INVALID_SOCKET && (gLink.receiveMs = GetTickCount() - start) < kReceiveMsPerTick) {
        if (const std::optional<std::string> packet = gLink.input.Next()) {
            const PacketType type = TypeOfPacket(*packet);
            if (type == PacketType::Logout) return false;
            const bool expected = gGatewayLoggedIn != (type == PacketType::LoginAnswer);
            if (const GatewayPacketHandler handler = gHandlers[type]; handler && expected) handler(*packet);
        } else if (gLink.input.IsBroken()) {
            return false;
        } else if (!ReadSocket()) {
            return !gLink.closed && GetTickCount() - gLink.lastReceived < kSilenceMs;
        }
    }
    return true;
}

// False when the link has ended.
bool ReceivePackets() {
    if (gHandlingPackets || gGatewaySocket == INVALID_SOCKET) return true;
    gHandlingPackets = true;
    const bool open = HandlePackets();
    gHandlingPackets = false;
    if (open) {
        FlushGatewaySocket();  // with the requests for the next files
    } else {
        FreeSocketQueue(gGatewaySocket);  // or closing would wait for a peer that is gone
        CloseGatewayLink();
    }
    return open;
}

// Nothing that is broadcast to this port has a meaning here, but unread it would pile up.
void DropBroadcasts() {
    constexpr int kMostPerTick = 100;
    char byte = 0;
    for (int i = 0; i < kMostPerTick && gBroadcastSocket != INVALID_SOCKET; ++i)
        if (ReceiveFromSocket(gBroadcastSocket, &byte, 1) < 0) return;
}

}  // namespace

void SetGatewayPacketHandler(PacketType type, GatewayPacketHandler handler) {
    gHandlers[type] = handler;
}

bool HasGatewayPacketHandler(PacketType type) {
    return gHandlers[type];
}

void OpenGatewayLink(SOCKET socket) {
    gGatewaySocket = socket;
    gLink = {};
    WSAAsyncSelect(socket, gMainWindow, kMsgSocketEvent, FD_READ | FD_WRITE | FD_CLOSE);
}

void CloseGatewayLink() {
    if (gGatewaySocket != INVALID_SOCKET) CloseSocketGracefully(gGatewaySocket);
    gLink = {};
}

bool SendPacket(std::string_view packet) {
    if (gGatewaySocket == INVALID_SOCKET) return false;
    SendToGateway(packet);
    gLink.lastSent = GetTickCount();
    return true;
}

void FlushGatewaySocket() {
    if (!FlushSocketQueue(gGatewaySocket).empty()) gLink.closed = true;
}

bool HandleLinkEvent(int event) {
    if (event == FD_WRITE) FlushGatewaySocket();
    if (event == FD_CLOSE) gLink.closed = true;
    return event == FD_WRITE || ReceivePackets();
}

bool LinkTick() {
    gLink.receiveMs = 0;
    const bool open = ReceivePackets();
    if (GetTickCount() - gLink.lastSent >= kKeepAliveMs) SendPacket(Packet(PacketType::KeepAlive));
    DropBroadcasts();
    return open;
}

void SendToGateway(std::string_view bytes) {
    QueueSocketData(gGatewaySocket, bytes);
}
