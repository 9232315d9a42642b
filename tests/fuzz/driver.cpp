// Runs the fuzz target for a time with messages of every type and length, whole and damaged.
// Usage: frame_fuzz [seconds] [seed]. The same seed gives the same inputs again.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "shell/scan.h"
#include "tests/fuzz/frame_fuzz.h"
#include "unitcomm/frame_codec.h"
#include "unitcomm/message_table.h"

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

// Usually of a type and length that some handler takes.
UnitMessage AnyMessage() {
    const bool forHandler = Below(8) != 0;
    for (;;) {
        UnitMessage message = BlankUnitMessage(uint8_t(99 + Below(140)), 1 + Below(Below(8) ? 140 : 640));
        const UnitMessageRow* row = FindUnitMessageRow(kFuzzedUnitLine, message);
        // Rows that take any length would crowd out the others.
        if (forHandler && (!row || !row->handler || (row->lengths.to == SIZE_MAX && Below(30)))) continue;
        for (size_t at = Below(10) ? kUnitMessageHead : 1; at < message.size(); ++at) message[at] = AnyByte();
        return message;
    }
}

std::string OnTheWire(int port, const UnitMessage& message) {
    std::string digits;
    for (const uint8_t byte : message) digits += Format("%02x", byte);
    if (port == kFuzzedPacComm) return digits + "\r";
    if (port == kFuzzedMpt1327) return Format("\x02%c0012%s\x03", "BCMT"[Below(4)], digits);
    return EncodeUnitFrame(message, UnitMessage(port == kFuzzedRadioModem ? 2 : 0));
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
    const int port = Below(2) ? kFuzzedUnitLine : int(Below(kFuzzedPortCount));
    std::string bytes;
    for (size_t count = 1 + Below(4); count > 0; --count) bytes += OnTheWire(port, AnyMessage());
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
