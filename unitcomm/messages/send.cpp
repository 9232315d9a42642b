// Chooses the carrier of a message, and the carriers of the framed lines and the text radios.
#include "unitcomm/messages/send.h"

#include "base/byte_writer.h"
#include "base/scan.h"
#include "gateway/services.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/ui/port_lamps.h"
#include "unitcomm/messages/frame_codec.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/messages/outputs.h"
#include "unitcomm/messages/queue.h"
#include "unitcomm/network/ip_units.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/register.h"

namespace {

constexpr uint32_t kHighestMptNumber = 9999;
constexpr size_t kLongestShortMptMessage = 11;

std::array<UnitCarrier, 256> gCarriers{};

bool SendFrame(int port, int, UnitMessageView message) {
    return WritePortString(port, EncodeUnitFrame(message)) > 0;
}

// Without a call the modem would take the bytes for commands, or break off its dialling.
bool SendFrameOnCall(int port, int track, UnitMessageView message) {
    const PortLineRecord& line = gPortLines[port];
    return line.subCode == kCallFramed && line.lineState >= kPortConnected && !IsPortInDialogue(port) &&
           SendFrame(port, track, message);
}

bool SendFrameByRadio(int port, int, UnitMessageView message) {
    ByteWriter header;
    header.U16(gPortLines[port].transmitDelay).U8(gPortLines[port].channelDelay).U8(0).U16(gOwnRadioId);
    return WritePortString(port, EncodeUnitFrame(message, header.bytes)) > 0;
}

bool SendPacCommHexMessage(int, int, UnitMessageView message) {
    return WritePortString(FindPacCommPort(), HexDigits(message) + '\r') > 0;
}

bool SendMpt1327HexMessage(int, int track, UnitMessageView message) {
    int16_t number = 0;
    if (Scan(gTracks[track].address, "%hd", number) != 1) return false;
    const int port = FindMpt1327Port();
    const bool isLong = PortDeviceCode(port) == kDeviceMpt220 && message.size() > kLongestShortMptMessage;
    return WritePortString(port, Format("\x02%c%04hd%s\x03", isLong ? 'T' : 'B', number, HexDigits(message))) > 0;
}

bool Carry(int port, int track, UnitMessageView message) {
    const TrackActivity& activity = gTrackActivity[track];
    if (gTracks[track].kind == kGatewayTrack && activity.linkState >= kLinkOnLine)
        return SendGatewayBlock34(track, message);
    if (port >= kPortCount)
        return (activity.ipLinkState == 0 ? SendUnitFrameOverIp : SendRleUnitFrameOverIp)(track, message);
    const UnitCarrier carrier = gCarriers[PortDeviceCode(port)];
    return carrier && carrier(port, track, message);
}

}  // namespace

bool SendUnitMessage(int port, int track, UnitMessageView message) {
    if (message.empty() || !IsTrack(track) || !Carry(port, track, message)) return false;
    LightPortLamp(port, kTransmitLamp);
    if (message.type() == kOutputsType) NoteOrderedOutputs(gTrackActivity[track], message);
    return true;
}

void SetUnitCarrier(int deviceCode, UnitCarrier carrier) {
    gCarriers[uint8_t(deviceCode)] = carrier;
}

void RegisterUnitCarriers() {
    for (const DeviceKind& kind : DeviceKinds()) {
        if (IsWiredUnitDevice(kind.code)) SetUnitCarrier(kind.code, SendFrame);
        if (IsModemDevice(kind.code)) SetUnitCarrier(kind.code, SendFrameOnCall);
    }
    SetUnitCarrier(kDeviceKtzModem, SendFrameByRadio);
    SetUnitCarrier(kDevicePacComm, SendPacCommHexMessage);
    SetUnitCarrier(kDeviceMptKenwood, SendMpt1327HexMessage);
    SetUnitCarrier(kDeviceMpt220, SendMpt1327HexMessage);
}

void SendUnitPollCommand(int port, int track) {
    if (!IsTrack(track)) return;
    const UnitMessage shortPoll = BlankUnitMessage(kHelloType, 2);
    const UnitMessage longPoll = BlankUnitMessage(kHelloType);
    const char link = gTracks[track].linkType;
    const int device = PortDeviceCode(port);
    if (gTracks[track].kind != kDataLinkTrack || link == kMobitexLink)
        SendUnitMessage(port, track, shortPoll);
    else if (link == kMpt1327Link)
        SendMptStatus(port, track, MptStatus::Poll);
    else if (link == kPacCommLink || link == kKtzModemLink || device == kDeviceMap27 || device == kDeviceSmsOem)
        SendUnitMessage(port, track, longPoll);
    else
        QueueUnitMessage(shortPoll, longPoll, track);  // the hello looks like the long poll
}

void SendHistoryRequest(int track, uint32_t since) {
    UnitMessage request = BlankUnitMessage(kAskStoredPositionsType, kUnitMessageHead + sizeof since);
    PutField<uint32_t>(request, kUnitMessageHead, since);
    TrackActivity& activity = gTrackActivity[track];
    SendUnitMessage(activity.sourcePort, track, request);
    activity.eventTimeA = CurrentUnixTime();
    activity.eventTimeB = since;
}

void SendMptStatus(int port, int track, MptStatus status) {
    const uint32_t number = gTracks[track].unitNumber;
    if (number <= kHighestMptNumber) WritePortString(port, Format("%cC%04ld%02d%c", '\x02', number, status, '\x03'));
}
