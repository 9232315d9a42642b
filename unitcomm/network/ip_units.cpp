// Units on UDP: frames to them, and the conversation with those that speak in texts.
#include "unitcomm/network/ip_units.h"

#include "base/scan.h"
#include "model/switches.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "platform/socket_queue.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/frame_codec.h"
#include "unitcomm/network/socket_layer.h"

namespace {

constexpr uint16_t kUnitFramePort = 18772;

bool QueueFrame(int track, const std::string& frame) {
    const TrackRecord& record = gTracks[track];
    uint32_t address = 0;
    if (record.linkType == kVariableIpLink) address = gTrackActivity[track].lastAddress;
    if (record.linkType == kFixedIpLink)
        address = std::ranges::count(gBroadcastAddressList, record.unitNumber) ? kBroadcastAddress : record.unitNumber;
    if (address == 0 || gUnitIpServerSocket == INVALID_SOCKET) return false;
    QueueSocketDatagram(gUnitIpServerSocket, {address, kUnitFramePort}, frame);
    return true;
}

}  // namespace

std::optional<SocketAddress> UnitAddress(int track) {
    std::string host;
    uint16_t port = 0;
    Scan(gTracks[track].address, "%[^:]:%u", host, port);
    const auto address = ParseIpAddress(host);
    if (!address) return {};
    return SocketAddress{*address, port};
}

bool SendUnitFrameOverIp(int track, UnitMessageView message) {
    return message.type() != 0 && QueueFrame(track, EncodeUnitFrameWithoutRuns(message));
}

bool SendRleUnitFrameOverIp(int track, UnitMessageView message) {
    return QueueFrame(track, EncodeUnitFrame(message));
}

void SendTextToUnitIp(int track, uint16_t port, std::string_view text) {
    if (const auto unit = UnitAddress(track))
        SendOnSocket(gTrackActivity[track].unitSocket, text, SocketAddress{unit->address, port ? port : unit->port});
}

void SendZpuIpPoll(int) {
    PostIncomingMessage(Translate("The unit IP server is not configured"), kTransientMessage);
}

void SendZpuCdpdPoll(int track) {
    SendZpuIpPoll(track);
}

void SendUnitQueryLine(int track) {
    constexpr size_t kBlanks = 18;
    if (IsTrack(track)) SendTextToUnitIp(track, 0, ">QLN<" + std::string(kBlanks, ' '));
}

void CloseUnitSocket(int track) {
    if (IsTrack(track)) CloseSocketGracefully(gTrackActivity[track].unitSocket);
}
