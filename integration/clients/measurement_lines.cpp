// The lines about what units measure and record: temperatures, analog inputs, distances by state, card payments.
#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "integration/clients/reports.h"
#include "integration/clients/server.h"
#include "mapobjects/places/location_text.h"
#include "model/formats.h"
#include "model/options.h"
#include "model/track_tables.h"
#include "platform/clock.h"

namespace {

template <class Number>
std::string Joined(std::span<const Number> readings, int decimals) {
    std::string text;
    for (const Number reading : readings) text += Format(text.empty() ? "%.*f" : ";%.*f", decimals, reading);
    return text;
}

// 10 flags, 11 the count of states, in the dated form u16 days since 1970; then for each state char[2] and i32.
constexpr size_t kFuelTaxFlags = 10, kStateCount = 11, kAfterCount = 12, kStateSize = 6;

std::string StateDistances(UnitMessageView message, size_t at) {
    if (message.u8(kStateCount) == 0) return "No States in ZPU";
    std::string text;
    for (int left = message.u8(kStateCount); left > 0 && at + kStateSize <= message.size(); --left, at += kStateSize)
        text += Format("%s,%ld,", EscapeText(message.bytes(at, 2)), message.i32(at + 2));
    return text;
}

}  // namespace

void ReportTemperatureValueToDb(int track, uint32_t time, double reading, const std::string& text) {
    ReportTemperatureToDb(track, time, {&reading, 1}, text);
}

void ReportTemperatureToDb(int track, uint32_t time, std::span<const double> readings, const std::string& text) {
    BroadcastDbMessage(
        DbLine("$Temperature,%s,%s,%s,%s", gTracks[track].name, DbTime(time), Joined(readings, 1), text));
}

void ReportTemperatureLogToDb(int track, const std::array<uint16_t, 4>& values) {
    BroadcastDbMessage(
        DbLine("$TemperatureLog,%s,%d,%d,%d,%d", gTracks[track].name, values[0], values[1], values[2], values[3]));
}

// The time follows the speed without a comma.
void ReportAnalogToDb(int track, std::span<const float> readings, uint32_t time, int32_t latitude, int32_t longitude,
                      double speed, double value) {
    QueueForAllDbClients(DbLine("$Analog,%s,%s,%.0lf%s,%.0lf,%s,%s,%d", gTracks[track].name,
                                DbPosition(latitude, longitude), speed, DbTime(time), value,
                                DescribeLocation(latitude, longitude), Joined(readings, 2),
                                gTrackActivity[track].heading));
}

void ReportFuelTaxToDb(int track, UnitMessageView message) {
    QueueForAllDbClients(DbLine("$FuelTax,%s,%d,%s", gTracks[track].name, message.u8(kFuelTaxFlags) & 1,
                                StateDistances(message, kAfterCount)));
}

void ReportDatedFuelTaxToDb(int track, UnitMessageView message) {
    const std::tm day = ClockParts(int64_t{message.u16(kAfterCount)} * kSecondsPerDay);
    QueueForAllDbClients(DbLine("$DatedFuelTax,%s,%d,%02d%02d%02d,%s", gTracks[track].name,
                                message.u8(kFuelTaxFlags) & 1, day.tm_year % 100, day.tm_mon + 1, day.tm_mday,
                                StateDistances(message, kAfterCount + 2)));
}

// 10 state, 12 time, 16 latitude, 20 longitude, 24 hundredths, 28 f64 metres, 36 and 56 two texts, 126 two bytes.
void ReportCRecordToDb(int track, UnitMessageView message) {
    const int32_t latitude = message.i32(16), longitude = message.i32(20);
    const double distance = message.f64(28) * 0.001 * (gDistanceUnit == 'K' ? 1 : kMilesPerKilometre);
    QueueForAllDbClients(DbLine("$C,%s,%s,%s,%s,%.0lf,1,%s,%s,%d,%d,%.2lf,%d", gTracks[track].name,
                                DbPosition(latitude, longitude), DbTime(message.u32(12)),
                                DescribeLocation(latitude, longitude), message.i32(24) * 0.01,
                                EscapeText(message.bytes(36, 20)), EscapeText(message.bytes(56, 70)), message.u8(126),
                                message.u8(127), distance, message.u8(10)));
}
