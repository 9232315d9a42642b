// Builds the small packets that the rest of the program sends.
#include "gateway/services.h"

#include "base/scan.h"
#include "gateway/link.h"
#include "model/login_state.h"
#include "model/track_tables.h"

constexpr size_t kQueryAddressField = 18;
constexpr size_t kNoticeTextField = 31;

bool SendToServer(PacketType type, const ByteWriter& body) {
    return gGatewayLoggedIn && SendPacket(Packet(type, body));
}

ByteWriter NameField(std::string_view name) {
    return ByteWriter().Text(name, kNameField);
}

void SendGatewayCommand(std::string_view text) {
    SendToServer(PacketType::TextCommand, ByteWriter().CString(text.substr(0, kLongestGatewayCommand)));
}

void SendGatewayTextMessage(std::string_view recipient, uint8_t kind, std::string_view text) {
    SendToServer(PacketType::TextMessage, NameField(recipient).U8(kind).CString(text));
}

void SendGatewayTextMessage53(std::string_view name, uint8_t kind, std::string_view text, std::string_view user) {
    SendToServer(PacketType::UserText,
                 ByteWriter().Text(user, kUserField).Text(name, kNameField).U8(kind).CString(text));
}

void SendSelectionLogToGateway(int track, std::string_view line) {
    if (line.ends_with("\r\n")) line.remove_suffix(2);
    if (IsTrack(track)) SendGatewayCommand(Format("Client,SelInfo,%s,%s", gTracks[track].name, line));
}

// Until all vehicles are announced, the server may know another one by this name.
bool SendGatewayBlock34(int track, UnitMessageView message) {
    return gGatewayTracksReady && IsTrack(track) &&
           SendToServer(PacketType::UnitMessage, NameField(gTracks[track].name).Bytes(message.bytes()));
}

void SendGatewayPacket19(int track) {
    if (IsTrack(track)) SendToServer(PacketType::PositionRequest, NameField(gTracks[track].name));
}

void SendTrackUnitPacket23(std::string_view address) {
    SendToServer(PacketType::UnitQuery, ByteWriter().Text(address, kQueryAddressField));
}

void SendGatewayPacket40(uint32_t window, uint16_t item, int32_t latitude, int32_t longitude) {
    SendToServer(PacketType::PlaceOfPoint, ByteWriter().U32(window).U16(item).U32(latitude).U32(longitude));
}

void SendTrackSetup(int track) {
    const TrackRecord& record = gTracks[track];
    const TrackActivity& activity = gTrackActivity[track];
    if (record.kind != kGatewayTrack) return;
    ByteWriter body = NameField(record.name);
    body.U32(record.color).U8(record.symbol).U32(record.truckTypeId).U32(record.territoryId).U8(activity.linkState);
    const bool active = activity.IsActive() || gActiveAtServer[track];
    body.U8((activity.gatewayFlags & kSetupOption) | (active ? kSetupActive : 0));
    SendToServer(PacketType::TrackSetup, body);
}

void SendGatewayPacket52(std::string_view firstName, std::string_view secondName) {
    SendToServer(PacketType::UserFile, NameField(firstName).Text(secondName, kNameField));
}

void SendTrackNoticePacket(UnitMessageView message) {
    ByteWriter body;
    body.Text(message.text(1, kUnitIdField), kUnitIdField).U8(message.u8(10));
    SendToServer(PacketType::TrackNotice, body.Text(message.text(11, kNoticeTextField), kNoticeTextField));
}

void RequestCoolingStates() {
    for (int track = 0; track < gTrackCount; ++track) {
        const TrackActivity& activity = gTrackActivity[track];
        if (gTracks[track].kind == kGatewayTrack && activity.IsActive() && activity.IsInService())
            SendGatewayCommand("Lupo,CoolStatusRequest," + gTracks[track].name);
    }
}
