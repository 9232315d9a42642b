// The two forms of the packet relay message.
#include "unitcomm/messages/packet_relay.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/bus_lines.h"
#include "model/formats.h"
#include "model/options.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/route_log.h"

namespace {

constexpr int kLengthBits = 9;

void LogRelayText(int track, std::string_view text) {
    if (gDbTrafficLog && WatchesBusLines())
        LogSelection(track, Format("%s ==> %s", LogTimeStamp(), UnitMessageView(text).text(0, text.size())));
}

}  // namespace

// The head, u8 length, the text.
bool QueuePacketRelayText(int track, std::string_view text) {
    if (text.size() > kLongestShortRelayText) return QueuePacketRelayMessage(track, 0, text, false);
    LogRelayText(track, text);
    ByteWriter message{BlankUnitMessage(kPacketRelayType)};
    message.U8(text.size()).Bytes(text);
    QueueUnitMessage(message.bytes, AckPattern(kPacketRelayType), track);
    return true;
}

// The head, a zero, u8 sub-type, u16 length with the flag above it, the text.
bool QueuePacketRelayMessage(int track, uint8_t subType, std::string_view text, bool flag) {
    if (text.size() >> kLengthBits != 0) return false;
    LogRelayText(track, text);
    ByteWriter message{BlankUnitMessage(kPacketRelayType)};
    message.U8(0).U8(subType).U16(text.size() | size_t(flag) << kLengthBits).Bytes(text);
    ByteWriter pattern{AckPattern(kPacketRelayType)};
    pattern.U8(subType).U8(flag);
    QueueUnitMessage(message.bytes, pattern.bytes, track);
    return true;
}
