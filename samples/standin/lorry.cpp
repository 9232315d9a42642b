// Believable readings that follow from the time and the speed alone.
#include "samples/standin/lorry.h"

#include <array>
#include <cmath>

#include "base/byte_reader.h"
#include "base/byte_writer.h"
#include "model/unit_message_types.h"

namespace {

constexpr uint32_t kLogSeconds = 300;
constexpr int kLogRecords = 24;

ByteWriter Head(uint8_t type) {
    ByteWriter report;
    report.U8(type).Zeros(9);
    return report;
}

std::string Finished(const ByteWriter& report) {
    return std::string(AsText(report.bytes));
}

// In tenths of a degree: a chilled room and a frozen one, each swinging with its compressor.
std::array<int16_t, 2> Temperatures(uint32_t time) {
    return {int16_t(40 + 12 * std::sin(time / 190.0)), int16_t(-185 + 15 * std::sin(time / 270.0))};
}

ByteWriter& PutSample(ByteWriter& report, const UnitFix& fix, uint8_t code) {
    const uint32_t metres = 184'000'000 + fix.time % 1'000'000 * 6;
    report.U32(fix.latitude).U32(fix.longitude).U32(fix.time).U8(fix.speed).U8(fix.heading).U8(code).U8(0);
    return report.U16(650 + 18 * fix.speed + fix.time % 7 * 5).U32(metres);
}

}  // namespace

std::string LorryTemperatureReport(const UnitFix& fix) {
    ByteWriter report = Head(kLoadedPositionType);
    report.U32(fix.time).U32(0).U32(fix.latitude).U32(fix.longitude).U8(fix.speed).U8(fix.heading).U32(0).U8(1).U8(2);
    int sensor = 0;
    for (const int16_t tenths : Temperatures(fix.time)) report.U16(++sensor << 10 | (tenths & 0x3FF));
    return Finished(report);
}

std::string LorryEngineReport(const UnitFix& fix, uint8_t code) {
    ByteWriter report = Head(kEngineType);
    PutSample(report, fix, code).U8(11).U8(fix.speed == 0 ? 20 : 0).U8(0).U8(0);  // fuel, brake, retarder
    for (const uint8_t lining : {82, 80, 74, 75, 68, 66, 71, 70}) report.U8(lining);
    return Finished(report.U8(84 + fix.speed / 15).U8(68 + fix.speed / 10));
}

std::string LorryEngineReadings(const UnitFix& fix) {
    ByteWriter report = Head(kEngineType);
    return Finished(PutSample(report.U8(1).U8(0), fix, 0));
}

std::string LorryAnswer(std::string_view command, const UnitFix& fix) {
    if (command.size() != 12) return {};
    if (uint8_t(command[0]) == kEngineType && command[10] == 1) return LorryEngineReport(fix, 0);
    if (uint8_t(command[0]) != kTemperatureLogType) return {};
    ByteWriter report = Head(kTemperatureLogType);
    report.U16(0).U16(2 << 7 | kLogRecords);
    for (int age = kLogRecords - 1; age >= 0; --age) {
        const uint32_t time = (fix.time / kLogSeconds - age) * kLogSeconds;
        report.U32(time);
        for (const int16_t tenths : Temperatures(time)) report.U16(tenths);
    }
    return Finished(report);
}
