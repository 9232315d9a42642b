// From the bytes of a port to the dispatcher.
#include "unitcomm/ports/line_readers.h"

#include <utility>

#include "base/scan.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "shell/view/operator_notes.h"
#include "unitcomm/messages/dispatcher.h"
#include "unitcomm/messages/frame_codec.h"
#include "unitcomm/messages/hex_digits.h"
#include "unitcomm/ports/binding.h"
#include "unitcomm/ports/dialogue.h"
#include "unitcomm/ports/io.h"
#include "unitcomm/ports/poll.h"
#include "unitcomm/ports/port_table.h"
#include "unitcomm/radios/ktz_modem.h"
#include "unitcomm/register.h"

namespace {

constexpr uint32_t kInfraRedRebindSeconds = 5, kInfraRedGoneMilliseconds = 30'000;
constexpr int kPacCommPromptMilliseconds = 3000;
constexpr int kTextNotUnderstood = 1027;

constexpr char kStx = 0x02;
constexpr char kEtx = 0x03;

std::array<FrameDecoder, kPortCount> gDecoders;

template <class Test>
int FindTrack(Test fits) {
    for (int track = 0; track < gTrackCount; ++track)
        if (fits(track, gTracks[track])) return track;
    return -1;
}

bool IsSentBy(UnitMessageView message, int track) {
    return message.text(1, kUnitMessageHead - 1) == GetUnitCommandPrefix(track);
}

// Calls `take` with the waiting bytes, of which it removes at least one, until none is left or the time is up.
template <class Take>
void ReadPort(int port, Take take) {
    for (const uint32_t start = GetTickCount(); GetTickCount() - start <= kPortReadMilliseconds;) {
        std::string_view& bytes = PendingPortBytes(port);
        if (bytes.empty()) return;
        take(bytes);
    }
}

// Frames

using FrameHandler = void (*)(int port, UnitMessageView body);

void DecodeSome(int port, std::string_view& bytes, FrameHandler handle) {
    FrameDecoder& decoder = gDecoders[port];
    const FrameDecoder::Result result = decoder.Decode(bytes);
    if (result == FrameDecoder::Result::Frame) handle(port, decoder.body());
    if (result == FrameDecoder::Result::Garbage) ShowPortStatusThrottled(port, kTextNotUnderstood);
}

template <FrameHandler handle>
void DecodeUnitPortFrames(int port) {
    ReadPort(port, [port](std::string_view& bytes) { DecodeSome(port, bytes, handle); });
}

void DispatchFrame(int port, UnitMessageView body) {
    DispatchUnitMessage(port, body, gPortLines[port].boundTrack);
}

// The body begins with the station that it is meant for; 0 means all.
void DispatchRadioFrame(int port, UnitMessageView body) {
    const uint16_t station = body.u16(0);
    if (station == 0 || station == gOwnRadioId) DispatchFrame(port, body.bytes(sizeof station));
}

void DispatchInfraFrame(int port, UnitMessageView body) {
    // Unread, what comes before a vehicle is started here would pass for its reports later.
    if (gPortLines[port].boundTrack < 0) return;
    const int track =
        FindTrack([&](int t, const TrackRecord& record) { return record.kind == kGpsTrack && IsSentBy(body, t); });
    if (track >= 0) DispatchUnitMessage(port, body, track);
}

void DecodeInfraPortFrames(int port) {
    static uint32_t lastBinding = 0;
    // A vehicle may drive off before all is fetched.
    const bool isFree = gInfraRedStationFree || gPortLines[port].boundTrack < 0 ||
                        MillisecondsSincePortTraffic(port) > kInfraRedGoneMilliseconds;
    if (gInfraRedAutoFetch && isFree && CurrentUnixTime() - lastBinding >= kInfraRedRebindSeconds) {
        lastBinding = CurrentUnixTime();
        BindGpsTracksToPort(port);
    }
    DecodeUnitPortFrames<DispatchInfraFrame>(port);
}

// Text lines

template <void (*take)(int port, std::string& line, char byte)>
void ReadLines(int port) {
    ReadPortBytes(port, take);
}

void AppendToLine(std::string& line, char byte) {
    if (line.size() < kLongestPortLine) line += byte;
}

void HandlePacCommHexLine(int port, const std::string& line) {
    const auto message = FromHexDigits(line);
    if (!message) return;
    const int track = FindTrack([&](int t, const TrackRecord& record) {
        return IsLinkedUnit(record) && record.linkType == kPacCommLink && IsSentBy(*message, t);
    });
    if (track >= 0) DispatchUnitMessage(port, *message, track);
}

void TakePacCommByte(int port, std::string& line, char byte) {
    if (byte != '\r' && byte != '\n') return AppendToLine(line, byte);
    HandlePacCommHexLine(port, std::exchange(line, {}));
}

// Sixteen characters of six bits each, lowest first, hold the time, the latitude and the longitude. An emergency counts
// without them too.
std::optional<UnitMessage> DecodePackedMptPosition(uint8_t type, std::string_view packed) {
    constexpr size_t kCharacters = 16;
    UnitMessage message = BlankUnitMessage(type, 28);
    if (packed.size() < kCharacters) return type == kEmergencyType ? std::optional(message) : std::nullopt;
    std::string fields;
    uint32_t bits = 0;
    int bitCount = 0;
    for (const char character : packed.substr(0, kCharacters)) {
        bits |= uint32_t((character - '!') & 0x3F) << bitCount;
        for (bitCount += 6; bitCount >= 8; bitCount -= 8, bits >>= 8) fields += char(bits);
    }
    PutBytes(message, 10, fields.substr(0, 4));
    PutBytes(message, 18, fields.substr(4));
    return message;
}

void ShowMptStatus(std::string_view text) {
    constexpr std::pair<int, const char*> kTexts[] = {
        {4, "The Emergency was received successfully !!!"},
        {7, "The new settings have been successfully loaded into the ZPU!!"},
        {11, "The message was received successfully !!!"},
    };
    int received = 0;
    Scan(text, "%d", received);
    for (const auto& [status, meaning] : kTexts)
        if (status == received) PostIncomingMessage(meaning, kTransientMessage);
}

// STX, a letter, four digits of the unit's number, then a status or a message.
void HandleMptTextLine(int port, std::string_view line) {
    constexpr size_t kContent = 6;
    int16_t number = 0;
    if (line.size() <= kContent || std::string_view("BCMT").find(line[1]) == line.npos) return;
    if (Scan(line.substr(2, 4), "%4hd", number) != 1) return;
    const std::string_view content = line.substr(kContent);
    const uint8_t type = UnitMessageView(FromHexDigits(content.substr(0, 2)).value_or(UnitMessage{})).type();
    const int track = FindTrack([&](int, const TrackRecord& record) {
        return IsLinkedUnit(record) && record.linkType == kMpt1327Link && record.unitNumber == uint32_t(number);
    });

    if (track < 0) {
        if (type != kEmergencyType) return;
        PostIncomingMessage(Format("Emergency from ID number:%4hd!!", number), kTransientMessage);
        gUnitListener.heard(port, *DecodePackedMptPosition(type, content.substr(2)), -1, Format("ID %hd", number));
    } else if (type == kPositionType || type == kEmergencyType) {
        if (const auto message = DecodePackedMptPosition(type, content.substr(2)))
            DispatchUnitMessage(port, *message, track);
    } else if (line[1] == 'C') {
        ShowMptStatus(content);
    } else if (const auto message = FromHexDigits(content.substr(0, content.find(' ')))) {
        DispatchUnitMessage(port, *message, track);
    }
}

void TakeMptByte(int port, std::string& line, char byte) {
    if (byte == kStx)
        line = kStx;
    else if (byte == kEtx)
        HandleMptTextLine(port, std::exchange(line, {}));
    else if (!line.empty())
        AppendToLine(line, byte);
}

// Start-up

void ForgetHalfMessage(int port) {
    gDecoders[port] = {};
}

void StartKtzModem(int port) {
    ForgetHalfMessage(port);
    LoadKtzModemDelays(port);
}

void StartPacComm(int port) {
    gPortLines[port].boundTrack = -1;
    for (const char* command : {"\x03", "restart\r"}) AskPort(port, {command, "cmd:", kPacCommPromptMilliseconds});
}

void StartMpt220(int port) {
    gPortLines[port].boundTrack = -1;
    WritePortString(port, "\x02#\x03");
}

}  // namespace

void RegisterLineReaders() {
    PortDriverFor(kDeviceUnitLine) = {ForgetHalfMessage, DecodeUnitPortFrames<DispatchFrame>};
    PortDriverFor(kDeviceKtzModem) = {StartKtzModem, DecodeUnitPortFrames<DispatchRadioFrame>};
    PortDriverFor(kDeviceInfraRed) = {ForgetHalfMessage, DecodeInfraPortFrames};
    PortDriverFor(kDevicePacComm) = {StartPacComm, ReadLines<TakePacCommByte>};
    PortDriverFor(kDeviceMptKenwood).read = ReadLines<TakeMptByte>;
    PortDriverFor(kDeviceMpt220) = {StartMpt220, ReadLines<TakeMptByte>};
}

void FeedUnitFrameByte(int port, char byte) {
    std::string_view bytes(&byte, 1);
    DecodeSome(port, bytes, DispatchFrame);
}

void TakeMptText(int port, std::string_view text) {
    for (const char byte : text) TakeMptByte(port, PortAssembly(port), byte);
}
