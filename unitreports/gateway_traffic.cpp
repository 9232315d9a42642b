// What the vehicles report through the gateway: positions, messages of their units, and events.
#include "base/scan.h"
#include "gateway/packets.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "shell/windows/traffic_log.h"
#include "tracks/list/list.h"
#include "tracks/setup/server_tracks.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitreports/events/event_codes.h"
#include "unitreports/positions/live.h"

namespace {

constexpr int32_t kNoPosition = -1;

void HandlePosition(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string name = ReadField(body, kNameField);
    const int32_t latitude = body.I32();
    const int32_t longitude = body.I32();
    const uint32_t time = body.U32();
    const uint8_t speed = body.U8();
    const uint8_t heading = body.U8();
    if (name.empty() || (latitude == kNoPosition && longitude == kNoPosition)) return;

    int track = FindServerTrack(name);
    if (track < 0) {
        track = AddTrack(name, kGatewayTrack, kGatewaySource);
        gTrackListStale = true;
    }
    if (track >= 0 && gTrackActivity[track].IsActive())
        ApplyUnitFix(track, {time, latitude, longitude, speed, heading, kNoFixValue});
}

// Until all vehicles are announced -1, for the name may then be that of another one. So a report waits, but its alarm
// is shown at once by the name alone, and once more with its vehicle.
int FindSender(const std::string& name) {
    return gGatewayTracksReady ? FindServerTrack(name) : -1;
}

void HandleUnitMessage(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string name = ReadField(body, kNameField);
    const int track = FindSender(name);
    const UnitMessageView message = AsText(body.Rest());
    if (track >= 0 && gTrackActivity[track].IsActive()) return DispatchUnitMessage(kGatewaySource, message, track);
    RaiseAlarms(kGatewaySource, message, track, name);
    if (!gGatewayTracksReady) return TakeWhenAnnounced(HandleUnitMessage, packet);
    if (track < 0) return ComplainOfStranger(kGatewaySource, name);
    // A colleague has switched something, and what an inactive vehicle reports of it is not taken.
    if (message.type() == kOutputsType) gTrackActivity[track].outputsKnown = false;
}

void HandleUnitEvent(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const std::string name = ReadField(body, kNameField);
    const int track = FindSender(name);
    std::string record(AsText(body.Bytes(kEventRecordSize)));
    record[0] = static_cast<char>(kUnitEventType);
    RaiseAlarms(-1, record, track, name);
    if (!gGatewayTracksReady) return TakeWhenAnnounced(HandleUnitEvent, packet);
    if (!IsTrack(track) || !gTrackActivity[track].IsOnLine()) return;
    AppendLogLine(TrackLogWindow(track), Format("\r\n%u: (%u)%s :", ++gLoggedMessageCount, kUnitEventType, name));
    record[0] = static_cast<char>(kRelayedEventType);
    HandleUnitEventReport(-1, record, track);
}

}  // namespace

void RegisterTrafficPackets() {
    SetGatewayPacketHandler(PacketType::Position,
                            [](std::string_view packet) { TakeWhenAnnounced(HandlePosition, packet); });
    SetGatewayPacketHandler(PacketType::UnitMessage, HandleUnitMessage);
    SetGatewayPacketHandler(PacketType::UnitEvent, HandleUnitEvent);
}
