// The "$EngineReading" and "$EngineFault" lines.
#include "integration/clients/engine_lines.h"

#include "integration/clients/broadcast.h"
#include "integration/clients/fields.h"
#include "mapobjects/places/location_text.h"
#include "model/report_time.h"
#include "model/track_tables.h"

namespace {

// From code 1.
// clang-format off
constexpr const char* kEventNames[] = {
    "Speeding", "EndSpeeding", "Idle", "EndIdle", "HardBrake", "EndHardBrake", "HighRPM", "EndHighRPM", "Still",
    "Moving", "Tank 1 Low", "Tank 1 Filled", "Tank 2 Low", "Tank 2 Filled", "ABS", "Low Oil", "Low Oil Pressure",
    "High Oil Pressure", "Low Water", "Hot", "ASR", "Low Fuel", "Worn Brakes", "Low Voltage", "Fuel Drop",
    "PeakSpeed", "LeadFoot", "Load", "PeakRPM", "ColdRPM", "PeakColdRPM", "EndColdRPM", "LongBrake", "EndLongBrake",
    "MultiBrake", "Torque", "StopLamp", "ManifoldTemp", "PeakHot", "EndHot", "OilTemp", "PTORPM", "PTOSpeed",
    "TrailerABS", "CheckLamp", "ProtectLamp", "ABSLamp", "BoostPress", "Alternator", "ZOZError", "FuelTemp",
    "FuelPress", "WaterInFuel", "AirPress", "ParkPress", "Brake1Press", "Brake2Press", "AuxPress", "Speeding2",
    "EndSpeeding2", "Speeding3", "EndSpeeding3", "EndLeadFoot", "PeakLeadFoot", "EndLoad", "PeakLoad",
    "EndLowOilPress", "PeakLowOilPress", "EndManifoldTemp", "PeakManifoldTemp", "EndOilTemp", "PeakOilTemp",
    "EndPTORPM", "PeakPTORPM", "PeakHardBrake", "EndBoostPress", "ShouldRetard", "LowWaterPress", "EndLowWaterPress",
    "LowPeakWaterPress", "HighWaterPress", "EndHighWaterPress", "HighPeakWaterPress", "SuspPress", "ClutchLife",
    "HazardLights", "SuspRefusal", "StillIdling",
};
// clang-format on

const char* EventName(uint8_t code) {
    return code >= 1 && code <= std::size(kEventNames) ? kEventNames[code - 1] : "Unknown";
}

// A run of items that are printed alike: value x times + plus, with so many decimals.
struct Items {
    int first, last;
    double times = 1, plus = 0;
    int decimals = 0;
};

constexpr int kPressure = 27, kPressureIsMetric = 40;
constexpr double kKilopascalsPerPsi = 6.89476;

std::string Fields(const EngineReading& reading, std::initializer_list<Items> runs) {
    std::string fields;
    for (const Items& run : runs)
        for (int item = run.first; item <= run.last; ++item)
            fields += Format(",%.*f", run.decimals, reading.values[item] * run.times + run.plus);
    return fields;
}

std::string Whole(int64_t value) {
    return Format(",%ld", value);
}

std::string Celsius(int64_t fahrenheit) {
    return Whole((fahrenheit - 32) * 5 / 9);
}

std::string Tail(const EngineReading& reading) {
    const auto& values = reading.values;
    const double toKilopascals = values[kPressureIsMetric] ? 4 : kKilopascalsPerPsi;
    return Fields(reading, {{22, 26}, {kPressure, kPressure, toKilopascals}, {28, 28}, {29, 29, 0.2, 0, 1}, {30, 31}}) +
           Fields(reading, {{32, 32, 1, -40}, {33, 33}, {34, 34, 4}, {35, 35, 0.05, 0, 1}, {36, 36, 2}}) +
           Fields(reading, {{37, 37, 0.0078125, -250, 1}}) + Whole(values[38] / 20) +
           Fields(reading, {{39, 39, 5}, {41, 44}, {45, 45, 1, -40}}) + Celsius(values[46]) + Whole(values[47] / 2) +
           Fields(reading, {{48, 50}, {51, 51, 8}, {52, 55}}) + Celsius(values[56]) +
           Fields(reading, {{57, 60}, {61, 62, 2}, {63, 66}, {67, 70, 8}, {71, 72}});
}

std::string EightFields(const std::optional<std::array<uint8_t, 8>>& bytes) {
    if (!bytes) return ",,,,,,,,";
    std::string fields;
    for (const uint8_t byte : *bytes) fields += Whole(byte);
    return fields;
}

std::string SampleFields(const EngineSample& sample, int speedDecimals) {
    return Format("%s,%s,%s,%s,%lu,%.*f,%d,%d,%d,%c", gTracks[sample.track].name,
                  DbPosition(sample.latitude, sample.longitude), DbTime(sample.time),
                  DescribeLocation(sample.latitude, sample.longitude), sample.odometer, speedDecimals,
                  sample.speedKmh * kMetresPerSecondPerKmh, sample.heading, sample.acceleration, sample.rpm,
                  sample.braking ? 'Y' : 'N');
}

}  // namespace

void ReportEngineReadingToDb(const EngineReading& reading) {
    const bool timed = reading.secondTime != 0 && IsReportTime(reading.secondTime);
    BroadcastDbMessage(DbLine("$EngineReading,%s,%s,%s%s%s,%s", SampleFields(reading.sample, 1),
                              EventName(reading.event), Fields(reading, {{9, 10}, {14, 20}}),
                              EightFields(reading.eightBytes), Tail(reading), timed ? DbTime(reading.secondTime) : ""));
}

void ReportEngineFaultToDb(const EngineFault& fault) {
    BroadcastDbMessage(DbLine("$EngineFault,%s,%hu,%hu,%hu,%c,%c", SampleFields(fault.sample, 0), fault.mid, fault.code,
                              fault.failureMode, fault.isParameter ? 'P' : 'S', fault.active ? 'Y' : 'N'));
}
