// Admits sub-clients, takes their records, and builds those that they are sent.
#include "unitcomm/sub_clients/sub_clients.h"

#include <algorithm>
#include <utility>

#include "base/scan.h"
#include "gateway/protocol.h"
#include "model/network_config.h"
#include "model/track_tables.h"
#include "platform/dialog.h"
#include "platform/socket_queue.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/sub_clients/client_records.h"

namespace {

constexpr size_t kMostSubClients = 100;
constexpr size_t kMostUnreadBytes = 4 << 20;

// A record is a u16 type and a body. Only those with a unit's report have a u32 total length before it.
enum RecordType : uint16_t {
    kPosition = 4,
    kGoodBye = 9,
    kEmergency = 101,
    kMessageAck = 117,
    kFreeText = 118,
    kText = 120,
    kUnitEvent = 226,
};

struct RecordRule {
    uint16_t type;
    size_t length;
    void (*handler)(UnitMessageView record);
};

// What a sub-client may send. Anything else, its good-bye too, ends the session.
constexpr RecordRule kRules[] = {
    {8, 2, [](UnitMessageView) {}},  // keep-alive
    {23, 19, ForwardClientCommandP},         {116, 43, ForwardClientTextToUnit},
    {119, 126, ForwardClientLongTextToUnit}, {224, 19, ForwardClientCommandF},
};

auto FindClient(SOCKET socket) {
    return std::ranges::find(gSubClients, socket, &SubClientRecord::socket);
}

void CloseClientSession(SOCKET socket) {
    const auto client = FindClient(socket);
    if (client == gSubClients.end()) return;
    PostIncomingMessage(Format("%s logged off", client->name), MB_ICONINFORMATION);
    gSubClients.erase(client);
    FreeSocketQueue(socket);
    closesocket(socket);
}

// Without a list every program of this machine is.
bool IsAuthorized(uint32_t address) {
    const auto admits = [&](const AuthorizedAddress& entry) {
        for (size_t i = 0; i < entry.matchedOctets && i < entry.octets.size(); ++i)
            if (entry.octets[i] != uint8_t(address >> (24 - 8 * i))) return false;
        return true;
    };
    return gAuthorizedAddresses.empty() || std::ranges::any_of(gAuthorizedAddresses, admits);
}

void AcceptSubClients() {
    SocketAddress peer;
    for (SOCKET socket; (socket = AcceptConnection(gSubClientListener, &peer)) != INVALID_SOCKET;) {
        if (gSubClients.size() >= kMostSubClients || !IsAuthorized(peer.address)) {
            closesocket(socket);
            continue;
        }
        gSubClients.push_back({socket, FormatIpAddress(peer.address), {}});
        WSAAsyncSelect(socket, gMainWindow, kMsgSocketEvent, FD_READ | FD_WRITE | FD_CLOSE);
    }
}

void ReceiveClientPackets(SOCKET socket) {
    char buffer[4096];
    const int count = ReceiveFromSocket(socket, buffer, sizeof buffer);
    if (count == 0 || (count < 0 && LastSocketError() == SocketError::Broken)) return CloseClientSession(socket);
    FindClient(socket)->input.append(buffer, size_t(std::max(count, 0)));

    // A handler may end any session, so the client is looked up anew for each record.
    for (auto client = FindClient(socket); client != gSubClients.end() && client->input.size() >= sizeof(uint16_t);
         client = FindClient(socket)) {
        const RecordRule* rule = std::ranges::find(kRules, ByteReader(client->input).U16(), &RecordRule::type);
        if (rule == std::end(kRules)) return CloseClientSession(socket);
        if (client->input.size() < rule->length) return;
        const std::string record = client->input.substr(0, rule->length);
        client->input.erase(0, rule->length);
        rule->handler(record);
    }
}

void Relay(const ByteWriter& record) {
    std::vector<SOCKET> deaf;
    for (const SubClientRecord& client : gSubClients) {
        QueueSocketData(client.socket, AsText(record.bytes));
        if (GetSocketPendingBytes(client.socket) > kMostUnreadBytes) deaf.push_back(client.socket);
    }
    std::ranges::for_each(deaf, CloseClientSession);
}

bool HasListeners(int track) {
    return !gSubClients.empty() && IsTrack(track);
}

ByteWriter About(RecordType type, int track) {
    return ByteWriter().U16(type).Text(gTracks[track].name, kNameField);
}

void RelayReport(RecordType type, UnitMessageView report, int track) {
    if (!HasListeners(track)) return;
    constexpr size_t kHeader = 6;
    ByteWriter record;
    record.U16(type).U32(kHeader + kNameField + report.size());
    Relay(record.Text(gTracks[track].name, kNameField).Bytes(report.bytes()));
}

}  // namespace

void OpenTcpSocketForPort(uint16_t port) {
    if (gSubClientListener != INVALID_SOCKET) return;
    gSubClientListener = OpenTcpListener({kLoopbackAddress, port});
    if (gSubClientListener != INVALID_SOCKET)
        WSAAsyncSelect(gSubClientListener, gMainWindow, kMsgSocketEvent, FD_ACCEPT);
}

void HandleSubClientEvent(SOCKET socket, int event) {
    if (event == FD_ACCEPT && socket == gSubClientListener) return AcceptSubClients();
    if (FindClient(socket) == gSubClients.end()) return;
    if (event == FD_READ) ReceiveClientPackets(socket);
    const bool broken = event == FD_WRITE && !FlushSocketQueue(socket).empty();
    if (event == FD_CLOSE || broken) CloseClientSession(socket);
}

void CloseSubClients() {
    Relay(ByteWriter().U16(kGoodBye));
    for (SubClientRecord& client : std::exchange(gSubClients, {})) CloseSocketGracefully(client.socket);
    if (gSubClientListener != INVALID_SOCKET) CloseSocketGracefully(gSubClientListener);
}

void RelayPositionToClients(int track, int32_t latitude, int32_t longitude, uint32_t time, uint8_t speedKmh,
                            uint8_t heading, uint32_t value) {
    if (HasListeners(track))
        Relay(About(kPosition, track).U32(latitude).U32(longitude).U32(time).U8(speedKmh).U8(heading).U32(value));
}

void RelayNoPositionToClients(int track) {
    RelayPositionToClients(track, -1, -1, 0, 0, 0, 0);
}

void RelayEmergencyToClients(int track, int32_t latitude, int32_t longitude, uint32_t time, uint32_t value,
                             uint32_t secondValue) {
    if (HasListeners(track))
        Relay(About(kEmergency, track).U32(latitude).U32(longitude).U32(time).U32(value).U32(secondValue));
}

void RelayMessageAckToClients(int track, uint8_t number) {
    if (HasListeners(track)) Relay(About(kMessageAck, track).U8(number));
}

void RelayFreeTextToClients(UnitMessageView report, int track) {
    RelayReport(kFreeText, report, track);
}

void RelayUnitEventToClients(UnitMessageView report, int track) {
    RelayReport(kUnitEvent, report, track);
}

void RelayTextToClients(std::string_view trackName, std::string_view text) {
    constexpr size_t kShortNameField = 13, kTextField = 120;
    Relay(ByteWriter().U16(kText).Text(trackName, kShortNameField).Text(text, kTextField));
}
