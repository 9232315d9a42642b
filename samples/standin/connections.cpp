// The stand-in server's sockets: accepting, reading, writing, keep-alive.
#include <poll.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/socket.h"
#include "samples/standin/server.h"

namespace {

constexpr uint32_t kRefusedClientMs = 5000;      // a refused client is left the time to close first
constexpr size_t kMostWaitingBytes = 512 << 20;  // a client that reads nothing must not use up the memory

}  // namespace

StandInServer::StandInServer(StandInOrganisation organisation) : organisation_(std::move(organisation)) {}

StandInServer::~StandInServer() {
    DropClients();
    if (listener_ >= 0) closesocket(listener_);
}

bool StandInServer::Listen(uint16_t port) {
    listener_ = OpenTcpListener({kLoopbackAddress, port});
    port_ = LocalSocketAddress(listener_).port;
    if (listener_ != INVALID_SOCKET) onNewSocket(listener_);
    return listener_ != INVALID_SOCKET;
}

void StandInServer::Serve(uint32_t now) {
    Accept(now);
    for (Client& client : clients_) Receive(client, now);
    for (Client& client : clients_) {
        Send(client, now);
        if (now - client.lastReceived >= (client.refused ? kRefusedClientMs : kSilenceMs)) client.gone = true;
        if (client.gone) closesocket(client.socket);
    }
    clients_.remove_if([](const Client& client) { return client.gone; });
}

void StandInServer::Wait(int milliseconds) {
    std::vector<pollfd> sockets{{listener_, POLLIN, 0}};
    for (const Client& client : clients_)
        sockets.push_back(
            {client.socket, static_cast<short>((client.output + client.sent).empty() ? POLLIN : POLLIN | POLLOUT), 0});
    poll(sockets.data(), sockets.size(), milliseconds);
}

void StandInServer::DropClients() {
    for (const Client& client : clients_) {
        if (ServerHas("logout-said")) SendOnSocket(client.socket, Packet(PacketType::Logout));
        closesocket(client.socket);
    }
    clients_.clear();
}

void StandInServer::Broadcast(std::string_view bytes) {
    for (Client& client : clients_)
        if (!client.user.empty()) client.output += bytes;
}

void StandInServer::Accept(uint32_t now) {
    for (SOCKET socket; (socket = AcceptConnection(listener_)) != INVALID_SOCKET;) {
        onNewSocket(socket);
        clients_.push_back({.socket = socket, .lastReceived = now, .lastSent = now, .announcedAt = now});
    }
}

void StandInServer::Receive(Client& client, uint32_t now) {
    char buffer[1 << 16];
    while (!client.gone) {
        const int count = ReceiveFromSocket(client.socket, buffer, sizeof buffer);
        if (count <= 0) {
            client.gone = count == 0 || LastSocketError() != SocketError::WouldBlock;
            return;
        }
        if (client.refused) continue;
        client.lastReceived = now;
        client.input.Append({buffer, static_cast<size_t>(count)});
        while (const auto packet = client.input.Next()) Handle(client, *packet);
        if (client.input.IsBroken()) client.gone = true;
    }
}

void StandInServer::Send(Client& client, uint32_t now) {
    AnnounceAnew(client, now);
    client.sent += client.line.Pass(client.user, std::exchange(client.output, {}), now);
    if (client.sent.empty() && !client.user.empty() && now - client.lastSent >= kKeepAliveMs)
        client.sent = Packet(PacketType::KeepAlive);
    if (client.sent.empty()) return;

    const size_t wanted = std::min({client.line.Piece(client.sent.size()), bytesPerServe, bytesUntilCut});
    const int sent = SendOnSocket(client.socket, {client.sent.data(), wanted});
    if (sent < 0) {
        if (LastSocketError() != SocketError::WouldBlock || client.sent.size() > kMostWaitingBytes) client.gone = true;
        return;
    }
    client.sent.erase(0, sent);
    client.lastSent = now;
    if (sent > 0 && !client.sent.empty() && ServerHas("chopped"))
        onNewSocket(client.socket);  // wakes us for the next piece
    if (bytesUntilCut != SIZE_MAX && (bytesUntilCut -= sent) == 0) {
        bytesUntilCut = SIZE_MAX;
        client.gone = true;
    }
}
