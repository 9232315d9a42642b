// Runs the fuzz target for a time with messages of every type and length, whole and damaged.
// Usage: frame_fuzz [seconds] [seed]. The same seed gives the same inputs again.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <random>

#include "platform/clock.h"
#include "shell/view/main_map.h"
#include "tests/fuzz/devices.h"
#include "tests/fuzz/frame_fuzz.h"
#include "unitcomm/messages/message_table.h"
#include "unitreports/terminal/relay_text.h"

namespace {

constexpr unsigned kHangSeconds = 60;

std::mt19937 gRandom;

size_t Below(size_t limit) {
    return gRandom() % limit;
}

// Mostly the values at which code goes wrong.
uint8_t AnyByte() {
    constexpr uint8_t kTelling[] = {0,   0,   0,   1,   2,    3,    4,    5,    '\r', '\n',
                                    ' ', '%', ',', '0', 0x7F, 0x80, 0xFC, 0xFD, 0xFE, 0xFF};
    return Below(3) == 0 ? uint8_t(gRandom()) : kTelling[Below(std::size(kTelling))];
}

constexpr uint8_t kFirstType = 99, kLastType = 238;
constexpr size_t kLongestMessage = 640;

// For each row with a handler, blank messages of its shortest lengths.
std::vector<std::vector<UnitMessage>> HandledMessages() {
    constexpr size_t kMostLengths = 80;
    std::vector<std::vector<UnitMessage>> rows;
    std::map<const UnitMessageRow*, size_t> positions;
    for (uint8_t type = kFirstType; type <= kLastType; ++type)
        for (UnitMessage message{type}; message.size() < kLongestMessage; message.push_back(0)) {
            const UnitMessageRow* row = FindUnitMessageRow(0, message, -1);
            if (!row || !row->handler) continue;
            if (positions.emplace(row, rows.size()).second) rows.emplace_back();
            if (auto& blanks = rows[positions[row]]; blanks.size() < kMostLengths) blanks.push_back(message);
        }
    return rows;
}

// Chance alone would never find the town. The fields lie where one of the reports has them.
void PutBelievableFix(UnitMessage& message) {
    constexpr std::pair<size_t, size_t> kTimeAndLatitude[] = {{10, 14}, {10, 18}, {14, 18}, {22, 26}, {92, 96}};
    constexpr int32_t kReach = 4000;
    const auto [time, latitude] = kTimeAndLatitude[Below(std::size(kTimeAndLatitude))];
    PutField<uint32_t>(message, time, CurrentUnixTime() - Below(100));
    PutField<int32_t>(message, latitude, kDefaultCentreLat - kReach + Below(2 * kReach));
    PutField<int32_t>(message, latitude + 4, kDefaultCentreLon - kReach + Below(2 * kReach));
}

// A terminal's text: keywords of the chain, each followed by fields such as they take.
UnitMessage AnyTerminalText() {
    constexpr const char* kFields[] = {
        "",       "0",    "1",  "-1",    "42",       "2147483647",     "-2147483648",   "99999999999",
        "1e308",  "F",    "M",  "0000",  "10521000", "122626120000",   "StAr",          "Late Arrival",
        "RwData", "../x", "%s", "Maint", "Schedule", "PassengerCount", "1*2*3*4*7c*5*6"};
    static const std::vector<std::string_view> keywords = RelayKeywords();
    std::string text = Below(2) ? "x" : "";
    for (size_t words = 1 + Below(2); words > 0; --words) {
        text += keywords[Below(keywords.size())];
        for (size_t count = Below(15); count > 0; --count)
            text += std::string(kFields[Below(std::size(kFields))]) + ",,,,,;*"[Below(7)];
    }
    UnitMessage message = BlankUnitMessage(216, 41 + text.size());
    PutBelievableFix(message);
    PutField<uint16_t>(message, 38, text.size() | (Below(8) == 0) << (14 + Below(2)));
    PutBytes(message, 41, text);
    return message;
}

// Chance would seldom hit the count that fits the length of these.
void PutFittingCount(UnitMessage& message) {
    const size_t length = message.size();
    if (message[0] == 149)
        PutField<uint16_t>(message, 10, length == 124 ? Below(9) : (length - 12) / (Below(2) ? 28 : 36));
    if (message[0] == 231) PutField<uint8_t>(message, 33, (length - 34) / (Below(2) ? 2 : 4));
    if (message[0] == 233) PutField<uint16_t>(message, 12, 1 << 7 | (length - 14) / 6);
    if (message[0] == 234 && length % 22 == 12) message[10] = length / 22;
}

// Usually of a type and length that some handler takes.
UnitMessage AnyMessage() {
    if (Below(6) == 0) return AnyTerminalText();
    static const auto handled = HandledMessages();
    const auto& blanks = handled[Below(handled.size())];
    UnitMessage message = blanks[Below(blanks.size())];
    if (Below(8) == 0)
        message = BlankUnitMessage(uint8_t(kFirstType + Below(kLastType - kFirstType + 1)), 1 + Below(kLongestMessage));
    for (size_t at = Below(10) ? kUnitMessageHead : 1; at < message.size(); ++at) message[at] = AnyByte();
    if (Below(2)) PutBelievableFix(message);
    if (Below(2)) PutFittingCount(message);
    return message;
}

std::string AnyTraffic(const FuzzedDevice& device) {
    if (device.carry && (device.samples.empty() || Below(2))) return device.carry(AnyMessage());
    return device.samples[Below(device.samples.size())];
}

void Damage(std::string& bytes) {
    const size_t at = Below(bytes.size() + 1);
    switch (Below(4)) {
        case 0: bytes.replace(at, 1, 1, char(AnyByte())); break;
        case 1: bytes.insert(at, 1 + Below(Below(10) ? 3 : 700), char(AnyByte())); break;
        case 2: bytes.erase(at, Below(20)); break;
        default: bytes.insert(at, bytes.substr(Below(bytes.size() + 1), Below(60)));
    }
}

std::string AnyInput() {
    const size_t port = Below(3) == 0 ? 0 : Below(FuzzedDevices().size());
    std::string bytes;
    for (size_t count = 1 + Below(4); count > 0; --count) bytes += AnyTraffic(FuzzedDevices()[port]);
    for (size_t count = Below(2) * Below(8); count > 0; --count) Damage(bytes);
    return char(port) + bytes;
}

}  // namespace

int main(int argc, char** argv) {
    const std::chrono::seconds duration(argc > 1 ? std::atoi(argv[1]) : 60);
    const unsigned long seed = argc > 2 ? std::strtoul(argv[2], nullptr, 10) : std::random_device()();
    std::fprintf(stderr, "frame_fuzz: seed %lu\n", seed);
    gRandom.seed(seed);
    LLVMFuzzerTestOneInput(nullptr, 0);  // starts the program, which fills the table of handlers

    long inputs = 0;
    for (const auto end = std::chrono::steady_clock::now() + duration; std::chrono::steady_clock::now() < end;
         ++inputs) {
        alarm(kHangSeconds);
        const std::string input = AnyInput();
        LLVMFuzzerTestOneInput(UnitMessageView(input).data(), input.size());
    }
    StopFuzzTarget();
    std::printf("frame_fuzz: %ld inputs, no fault\n", inputs);
}
