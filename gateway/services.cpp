// Builds the small packets that the rest of the program sends.
#include "gateway/services.h"

#include "base/files.h"
#include "base/scan.h"
#include "gateway/session.h"
#include "mapobjects/places/overlays.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/view/messages.h"
#include "tracks/controls/controls.h"
#include "unitcomm/network/ip_units.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/ports/binding.h"

namespace {

constexpr size_t kQueryAddressField = 18;
constexpr size_t kNoticeTextField = 31;

bool Send(PacketType type, const ByteWriter& body) {
    return gGatewayLoggedIn && SendPacket(Packet(type, body));
}

ByteWriter Named(std::string_view name) {
    return ByteWriter().Text(name, kNameField);
}

}  // namespace

void SendGatewayCommand(std::string_view text) {
    Send(PacketType::TextCommand, ByteWriter().CString(text.substr(0, kLongestGatewayCommand)));
}

void SendGatewayTextMessage(std::string_view recipient, uint8_t kind, std::string_view text) {
    Send(PacketType::TextMessage, Named(recipient).U8(kind).CString(text));
}

void SendGatewayTextMessage53(std::string_view name, uint8_t kind, std::string_view text, std::string_view user) {
    Send(PacketType::UserText, ByteWriter().Text(user, kUserField).Text(name, kNameField).U8(kind).CString(text));
}

void SendSelectionLogToGateway(int track, std::string_view line) {
    if (line.ends_with("\r\n")) line.remove_suffix(2);
    if (IsTrack(track)) SendGatewayCommand(Format("Client,SelInfo,%s,%s", gTracks[track].name, line));
}

bool SendGatewayBlock34(int track, UnitMessageView message) {
    return IsTrack(track) && Send(PacketType::UnitMessage, Named(gTracks[track].name).Bytes(message.bytes()));
}

void SendGatewayPacket19(int track) {
    if (IsTrack(track)) Send(PacketType::PositionRequest, Named(gTracks[track].name));
}

// The server passes these two on to the others only, so they are applied here as if they had come from it.
bool SendTrackRename(const std::string& oldName, const std::string& newName) {
    if (newName.size() > kMaxTrackName || !PlainFileName(newName) || FindTrackByName(oldName, kGatewayTrack) < 0 ||
        FindTrackByName(newName, kGatewayTrack) >= 0)
        return false;
    const ByteWriter body = Named(oldName).Text(newName, kNameField);
    if (!Send(PacketType::Rename, body)) return false;
    HandleRename(Packet(PacketType::Rename, body));
    return true;
}

void SendTrackGroup(int track, uint32_t truckTypeId, uint32_t territoryId) {
    if (!IsTrack(track)) return;
    const ByteWriter body = Named(gTracks[track].name).U32(truckTypeId).U32(territoryId);
    if (Send(PacketType::TrackGroup, body)) HandleTrackGroup(Packet(PacketType::TrackGroup, body));
}

void PollTrackByMedium(int track) {
    if (!IsTrack(track)) return;
    gTrackActivity[track].ipPollTick = gTrackActivity[track].lastPollRequest = 0;
    const TrackRecord& record = gTracks[track];
    if (record.kind == kGatewayTrack)
        SendGatewayPacket19(track);
    else if (record.kind == kGpsTrack)
        ConnectGpsTrack(track);
    else if (record.kind == kDataLinkTrack && IsOneOf(record.subKind, "gs"))
        ConnectUnit(track, false);
}

void SendTrackUnitPacket23(std::string_view address) {
    Send(PacketType::UnitQuery, ByteWriter().Text(address, kQueryAddressField));
}

void SendGatewayPacket31(int32_t south, int32_t west, int32_t north, int32_t east, int32_t scale) {
    FreeOverlayObjects();  // the answer brings those of the new view
    Send(PacketType::ViewRequest, ByteWriter().U32(south).U32(west).U32(north).U32(east).U32(scale));
}

void SendGatewayPacket40(uint32_t window, uint16_t item, int32_t latitude, int32_t longitude) {
    Send(PacketType::PlaceOfPoint, ByteWriter().U32(window).U16(item).U32(latitude).U32(longitude));
}

void SendGatewayPacket52(std::string_view firstName, std::string_view secondName) {
    Send(PacketType::UserFile, Named(firstName).Text(secondName, kNameField));
}

void SendTrackNoticePacket(UnitMessageView message) {
    ByteWriter body;
    body.Text(message.text(1, kUnitIdField), kUnitIdField).U8(message.u8(10));
    Send(PacketType::TrackNotice, body.Text(message.text(11, kNoticeTextField), kNoticeTextField));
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
