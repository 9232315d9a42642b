// The messages that plug-ins send to the units of gateway tracks.
#include "base/byte_writer.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "requests/plugins/callbacks.h"
#include "unitcomm/messages/packet_relay.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/dispatch/unit_commands.h"
#include "unitcommands/texts/text_commands.h"

namespace {

constexpr size_t kLongestRelayText = 1400;
constexpr size_t kEmergencyLines = 29;
constexpr DisplayBlock kListDisplay = {10, {400, 50, 1000, 50}};
constexpr char kEscape = '\n';

UnitMessage NumberedAck(uint8_t type, uint8_t number) {
    return ByteWriter{AckPattern(type)}.U8(number).U8(0).bytes;
}

// The text with plain line ends.
std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != kEscape) {
            plain += text[i] == '\r' ? '\n' : text[i];
        } else if (++i < text.size() && text[i] != 'r') {
            plain += text[i] == 'c' ? ',' : text[i] == 'd' ? '$' : text[i] == 'n' ? '\n' : text[i];
        }
    }
    return plain;
}

void SendAsList(int track, uint8_t number, const std::string& text, size_t mostLines) {
    std::vector<std::string> lines = BreakIntoLines(text, kDisplayLineLength);
    if (lines.size() > mostLines) lines.resize(mostLines);
    UnitMessage message = BuildListMessage(lines, kListDisplay);
    message[kUnitMessageHead] = number;
    SendToUnit(track, message);
}

void QueueOneLine(int track, uint8_t type, uint8_t number, const std::string& text) {
    UnitMessage message = BuildOneLineMessage(text);
    message[0] = type;
    message[kUnitMessageHead] = number;
    QueueUnitMessage(message, NumberedAck(type + 1, number), track);
}

// What does not fit one line goes as a list rather than being cut.
void SendPlainText(int track, uint8_t number, const std::string& text) {
    if (text.size() > kOneLineTextLength) return SendAsList(track, number, text, kMostListLines);
    QueueOneLine(track, kFreeTextType, number, text);
}

}  // namespace

// After a lost link plug-ins are logged off, and ask again for what they want when they are told of the log-in.
int GatewayTrackNamed(TextArg name) {
    const int track = FindTrackByName(name.chars, kGatewayTrack);
    return IsLinkDown(track) ? -1 : track;
}

// The long form is: the head, a zero, a byte that tells this text from the last, u16 length, the text. The length has
// eleven bits here, where the program's own relay messages have nine and a flag.
void PluginSendRelayText(const char* trackName, const char* given) {
    const int track = GatewayTrackNamed(trackName);
    const std::string_view text = TextArg(given).chars;
    if (track < 0 || text.size() > kLongestRelayText) return;
    if (text.size() <= kLongestShortRelayText) {
        QueuePacketRelayText(track, text);
        return;
    }
    const uint8_t tick = GetTickCount();
    ByteWriter message{BlankUnitMessage(kPacketRelayType)};
    message.U8(0).U8(tick).U16(text.size()).Bytes(text);
    QueueUnitMessage(message.bytes, NumberedAck(kPacketRelayType, tick), track);
}

void PluginSendFreeMessage(const char* trackName, uint8_t number, const char* given) {
    const int track = GatewayTrackNamed(trackName);
    const std::string text = TextArg(given).chars;
    if (track < 0) return;
    if (const auto response = TextAfter("ResponseMessage->", text)) {
        SendPlainText(track, number, *response);
        SendGatewayTextMessage(gTracks[track].name, kResponseTextKind, Format("%d,%s^", number, *response));
    } else if (text.find(kEscape) == std::string::npos) {
        SendPlainText(track, number, TextAfter("MessageResponse->", text).value_or(text));
    } else {
        SendAsList(track, number, Unescaped(text), kMostListLines);
    }
}

void PluginSendEmergencyMessage(const char* trackName, uint8_t number, const char* given) {
    const int track = GatewayTrackNamed(trackName);
    const std::string text = TextArg(given).chars;
    if (track < 0) return;
    if (text.size() > kOneLineTextLength) return SendAsList(track, number, Unescaped(text), kEmergencyLines);
    QueueOneLine(track, kEmergencyType, number, text);
}

int32_t PluginSendListEntry(const char* trackName, uint8_t value, uint8_t index, const char* text) {
    const int track = GatewayTrackNamed(trackName);
    if (track < 0) return track;
    return SendDbListEntryToUnit(track, index, value, 0, TextArg(text).chars);
}

int32_t PluginSendResponseListEntry(const char* trackName, uint8_t index, uint8_t first, uint8_t second,
                                    const char* text) {
    const int track = GatewayTrackNamed(trackName);
    if (track < 0) return track;
    return SendTicketListCommand(track, index, first, second, TextArg(text).chars);
}

int32_t PluginSendGatewayBlock(const char* trackName, const void* data, uint32_t length) {
    const int track = GatewayTrackNamed(trackName);
    if (track < 0) return track;
    return data && length > 0 && SendGatewayBlock34(track, {data, length});
}
