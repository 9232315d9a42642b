// The base receiver of binary messages. They consist of little-endian 16-bit words: 81FF, id, count of data words,
// flags, checksum; then the data and their checksum. A checksum makes the sum of its words zero.
#include <utility>
#include <vector>

#include "base/byte_writer.h"
#include "base/scan.h"
#include "model/unit_message.h"
#include "platform/clock.h"
#include "receivers/differential/base_station.h"
#include "receivers/differential/solution.h"
#include "receivers/differential/subframes.h"
#include "receivers/fixes.h"
#include "receivers/tsip.h"
#include "shell/windows/traffic_log.h"
#include "unitcomm/ports/io.h"

namespace {

constexpr uint16_t kSync = 0x81FF, kSolution = 1000, kMeasurements = 1102;
constexpr uint16_t kUnwanted[] = {1002, 1007, 1108};
constexpr uint16_t kStopSending = 0x8000, kStartSending = 0x6000;
constexpr size_t kHeaderSize = 10, kSolutionSize = 96, kMeasurementsSize = 504;
constexpr size_t kChannelCount = 12, kFirstChannel = 48, kChannelSize = 38;
constexpr int kMessagesBeforeAsking = 10;
constexpr double kMetresPerRangeStep = 5'995'849.16 / (1ull << 45);

struct Channel {
    int satellite = 0;
    std::optional<double> range;  // none while the measurement is not valid
    Subframe words{};
    size_t wordCount = 0;
    std::array<Subframe, 3> subframes{};
    unsigned subframesHeld = 0;  // a bit for each
};

struct Receiver {
    int messageCount = 0;
    bool sendsSolutions = false, sendsMeasurements = false;
    std::optional<int> week;
    std::array<Channel, kChannelCount> channels;
};
std::array<Receiver, kPortCount> gReceivers;

uint16_t WordSum(UnitMessageView bytes) {
    uint16_t sum = 0;
    for (size_t at = 0; at < bytes.size(); at += 2) sum += bytes.u16(at);
    return sum;
}

std::string WithChecksum(std::initializer_list<uint16_t> words) {
    ByteWriter out;
    for (const uint16_t word : words) out.U16(word);
    return std::string(AsText(out.U16(-WordSum(out.bytes)).bytes));
}

void AskEverySecondFor(int port, uint16_t id) {
    WritePortString(port, WithChecksum({kSync, id, 3, kStartSending}) + WithChecksum({0, 1, 0}));
}

void TakeSubframe(int port, Channel& channel) {
    const int number = SubframeNumber(channel.words);
    if (number < 1 || number > 3) return;
    channel.subframes[number - 1] = channel.words;
    channel.subframesHeld |= 1 << (number - 1);
    if (channel.subframesHeld != 0b111) return;
    const int week = gReceivers[port].week.value_or((CurrentUnixTime() - kGpsEpoch) / kSecondsPerWeek);
    const auto ephemeris = DecodeSubframes(channel.satellite, channel.subframes, week);
    if (ephemeris && KeepEphemeris(gBaseStation.binary, *ephemeris, true))
        AppendLogLine(ReceiverLog(port), Format("New ephemeris for #%d\n", channel.satellite));
}

// After a word is missed, the collection waits for the next subframe.
void TakeWord(int port, Channel& channel, size_t counter, uint32_t word) {
    const size_t place = counter % channel.words.size();
    if (place != channel.wordCount) channel.wordCount = 0;
    if (place != channel.wordCount) return;
    channel.words[channel.wordCount++] = word;
    if (channel.wordCount == channel.words.size()) TakeSubframe(port, channel);
}

// 0 counter of the first navigation word; 2 flags; 6 satellite; 10 range, 48 bits; 30 and 34 navigation words.
void ReadChannel(int port, Channel& channel, UnitMessageView record) {
    constexpr uint8_t kNotValid = 0x80;
    constexpr uint32_t kWordValid = 1 << 30;
    if (record.u16(6) != channel.satellite) channel = {};
    channel.range.reset();
    if (!IsSatellite(record.u16(6))) return;
    channel.satellite = record.u16(6);
    if (record.u8(2) & kNotValid) return;
    channel.range = double(uint64_t{record.u16(14)} << 32 | record.u32(10)) * kMetresPerRangeStep;
    for (const size_t slot : {0, 1})
        if (const uint32_t word = record.u32(30 + 4 * slot); word & kWordValid)
            TakeWord(port, channel, record.u16(0) + slot, word & (kWordValid - 1));
}

// 18 faults; 26 week; 28 seconds; 32 nanoseconds; 92 clock bias in centimetres.
void ComputeCorrections(Receiver& receiver, UnitMessageView solution) {
    if (solution.u8(18) & 0x1F) return;
    receiver.week = solution.u16(26);
    if (gBaseStation.name.empty()) return;
    const double timeOfWeek = solution.u32(28) + solution.u32(32) * 1e-9;
    const uint32_t time =
        solution.u16(26) * uint32_t{kSecondsPerWeek} + solution.u32(28) + (solution.u32(32) >= 500'000'000);
    BaseReceiverTables& tables = gBaseStation.binary;
    tables.corrections = {};
    std::vector<RangeCorrection> records;
    for (const Channel& channel : receiver.channels) {
        const auto state = SatellitePosition(tables.ephemerides[channel.satellite], timeOfWeek - kSignalTravelSeconds);
        if (!channel.range || !state) continue;
        const double range = *channel.range - solution.i32(92) * 0.01;
        const float metres = AsCorrection(Distance(state->position, gBaseStation.position) - range);
        tables.corrections[channel.satellite] = metres;
        records.push_back({time, uint8_t(channel.satellite), metres});
    }
    RecordCorrections(records);
}

void HandleMessage(int port, UnitMessageView message) {
    Receiver& receiver = gReceivers[port];
    const uint16_t id = message.u16(2);
    if (id == kSolution && message.size() >= kSolutionSize) {
        receiver.sendsSolutions = true;
        ComputeCorrections(receiver, message);
    } else if (id == kMeasurements && message.size() >= kMeasurementsSize) {
        receiver.sendsMeasurements = true;
        for (size_t i = 0; i < kChannelCount; ++i)
            ReadChannel(port, receiver.channels[i], message.bytes(kFirstChannel + i * kChannelSize, kChannelSize));
    } else if (std::ranges::count(kUnwanted, id)) {
        WritePortString(port, WithChecksum({kSync, id, 0, kStopSending}));
    }
    if (receiver.messageCount < kMessagesBeforeAsking) {
        ++receiver.messageCount;
        return;
    }
    if (!receiver.sendsSolutions) AskEverySecondFor(port, kSolution);
    if (!receiver.sendsMeasurements) AskEverySecondFor(port, kMeasurements);
}

void TakeByte(int port, std::string& bytes, char byte) {
    bytes += byte;
    if (bytes.size() < kHeaderSize) return;
    const UnitMessageView message(bytes);
    const size_t size = kHeaderSize + (message.u16(4) ? 2 * message.u16(4) + 2 : 0);
    if (message.u16(0) != kSync || WordSum(message.bytes(0, kHeaderSize)) != 0 || size > kLongestPortLine + 1) {
        bytes.erase(0, 1);
    } else if (bytes.size() == size) {
        const std::string whole = std::exchange(bytes, {});
        if (WordSum(whole) == 0) HandleMessage(port, whole);
    }
}

}  // namespace

void StartBinaryBaseStation(int) {
    ReloadEphemerides(gBaseStation.binary);
    if (!ReadStationPosition(gBaseStation.CorrectionFile())) WriteStationPosition();
}

void ReadDgpsPackets(int port) {
    ReadPortBytes(port, TakeByte);
}
