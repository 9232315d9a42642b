// Builds and sends the commands of dispatch.
#include "unitcommands/dispatch/unit_commands.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "base/text.h"
#include "model/track_tables.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/messages/requests.h"
#include "unitcommands/texts/message_out.h"
#include "unitcommands/unit_picker.h"

namespace {

// The head, u8 index, the text in 31 bytes, two values. The empty entry that closes a list waits for all before it.
bool QueueEntry(int track, uint8_t type, uint8_t ackType, uint8_t index, uint8_t value, uint8_t secondValue,
                std::string_view text) {
    if (!IsTrack(track) || text.size() > kOneLineTextLength) return false;
    ByteWriter message{BlankUnitMessage(type)};
    message.U8(index).Text(ConvertToDisplayOrder(text), kOneLineTextLength + 1).U8(value).U8(secondValue);
    QueueUnitMessage(message.bytes, ByteWriter{AckPattern(ackType)}.U8(index).U8(0).bytes, track, text.empty());
    return true;
}

}  // namespace

void SendUnitConfigCommand(int track, std::string_view settings) {
    constexpr size_t kSettingsSize = 17;
    constexpr uint8_t kEveryDay = 127;
    struct Form {
        size_t length, settingsAt;
    };
    if (!IsTrack(track)) return;
    for (const auto [length, settingsAt] : {Form{32, 14}, Form{28, 10}, Form{42, 14}}) {
        UnitMessage message = BlankUnitMessage(kCaptureType, length);
        PutBytes(message, settingsAt, settings.substr(0, kSettingsSize));
        message[settingsAt + kSettingsSize] = kEveryDay;
        SendToUnit(track, message);
    }
}

void SendUnitListCommand(int track, const std::vector<std::string>& texts, const DisplayBlock& display) {
    if (!IsTrack(track)) return;
    SendToUnit(track, Numbered(BuildListMessage(texts, display)));
    if (texts.size() > kMostListLines)
        PostIncomingMessage(
            Format(Translate("The text for %s was cut to %d lines"), gTracks[track].name, kMostListLines),
            kTransientMessage);
}

void SendUnitListEntry(int track, const std::string& text, const DisplayBlock& display) {
    if (IsTrack(track)) SendToUnit(track, Numbered(BuildOneLineMessage(text, display)));
}

void SendPrinterDataCommand(int track, uint32_t number, uint8_t count, std::string_view data) {
    if (!IsTrack(track) || data.size() > UINT8_MAX) return;
    SendToUnit(track,
               ByteWriter{BlankUnitMessage(kPrinterType)}.U32(number).U8(count).U8(data.size()).Bytes(data).bytes);
}

void RequestTemperatureLog(int track, uint16_t number) {
    if (IsTrack(track)) SendToUnit(track, ByteWriter{BlankUnitMessage(kTemperatureLogType)}.U16(number).bytes);
}

void SendEmergencyText() {
    if (gLastEmergencyText.empty()) return;
    const UnitMessage message = Numbered(BuildEmergencyMessage(gLastEmergencyText));
    for (int track = 0; track < gTrackCount; ++track)
        if (IsActiveUnit(track)) SendToUnit(track, message);
}

bool SendDbListEntryToUnit(int track, uint8_t index, uint8_t value, uint8_t secondValue, std::string_view text) {
    const bool queued = QueueEntry(track, kListEntryType, kListEntryAckType, index, value, secondValue, text);
    if (queued) gTrackActivity[track].listEntryIndex = index;
    return queued;
}

bool SendTicketListCommand(int track, uint8_t index, uint8_t value, uint8_t secondValue, std::string_view text) {
    return QueueEntry(track, kResponseEntryType, kResponseEntryType, index, value, secondValue, text);
}
