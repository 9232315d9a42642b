// Builds the small packets that the rest of the program sends.
#include "gateway/services.h"

#include "base/scan.h"
#include "gateway/session.h"
#include "mapobjects/places/overlays.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/view/messages.h"

namespace {

constexpr size_t kLongestCommand = 10000;
constexpr size_t kUserField = 13;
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
    Send(PacketType::TextCommand, ByteWriter().CString(text.substr(0, kLongestCommand)));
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
