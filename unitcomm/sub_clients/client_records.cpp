// From the record of a sub-client to the command for a unit.
#include "unitcomm/sub_clients/client_records.h"

#include "base/byte_writer.h"
#include "model/track_tables.h"
#include "unitcomm/messages/requests.h"
#include "unitcomm/sub_clients/sub_clients.h"

namespace {

constexpr size_t kNameAt = 2, kNumberAt = 11, kTextAt = 12;
constexpr size_t kOneLineRoom = 31, kLineRoom = 38, kLineCount = 3;

int NamedTrack(UnitMessageView record, size_t nameRoom, char refusedKind = kHistoryTrack) {
    const std::string name = record.text(kNameAt, nameRoom);
    for (int track = 0; track < gTrackCount; ++track) {
        const char kind = gTracks[track].kind;
        if (gTracks[track].name == name && kind != kHistoryTrack && kind != refusedKind) return track;
    }
    return -1;
}

ByteWriter TextHead(uint8_t type, UnitMessageView record) {
    return ByteWriter{BlankUnitMessage(type)}.U8(record.u8(kNumberAt));
}

// The last four numbers say how the unit presents the text.
void SendText(int track, ByteWriter command, const std::string& text) {
    SendToUnit(track, command.U16(4000).U16(50).U16(1000).U16(50).bytes);
    RelayTextToClients(gTracks[track].name, text);
}

void ForwardCommand(UnitMessageView record, uint8_t type) {
    if (const int track = NamedTrack(record, kMaxTrackName); track >= 0) SendToUnit(track, BlankUnitMessage(type));
}

}  // namespace

void ForwardClientTextToUnit(UnitMessageView record) {
    const int track = NamedTrack(record, kNumberAt - kNameAt);
    const std::string text = record.text(kTextAt, kOneLineRoom - 1);
    if (track >= 0) SendText(track, TextHead(kFreeTextType, record).Text(text, kOneLineRoom).U16(20), text);
}

void ForwardClientLongTextToUnit(UnitMessageView record) {
    const int track = NamedTrack(record, kNumberAt - kNameAt, kGatewayTrack);
    if (track < 0) return;
    ByteWriter command = TextHead(kDisplayTextType, record);
    std::string joined;
    for (size_t index = 0; index < kLineCount; ++index) {
        const std::string line = record.text(kTextAt + index * kLineRoom, kLineRoom - 1);
        command.Text(line, kLineRoom);
        joined += (joined.empty() || line.empty() ? "" : " ") + line;
    }
    SendText(track, command.U8(20), joined);
}

void ForwardClientCommandP(UnitMessageView record) {
    ForwardCommand(record, kAskPositionType);
}

void ForwardClientCommandF(UnitMessageView record) {
    ForwardCommand(record, kAskGpsHealthType);
}
