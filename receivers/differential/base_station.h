// The differential base station: a receiver at a surveyed place, which finds by how much the range to each satellite is
// measured wrong. It records the orbits in "<name>.eph" and the corrections in "<name>.dif".
#pragma once

#include <functional>
#include <span>

#include "receivers/differential/orbits.h"

// What one kind of base receiver has learnt.
struct BaseReceiverTables {
    BySatellite<Ephemeris> ephemerides{};
    BySatellite<float> corrections{};  // true range less measured range; 0: none
};

struct BaseStation {
    std::string name;  // empty until the operator has set one up
    Ecef position;
    BaseReceiverTables tsip, binary;

    std::string EphemerisFile() const { return name + ".eph"; }
    std::string CorrectionFile() const { return name + ".dif"; }
};
inline BaseStation gBaseStation;

// The ".dif" file: f64 x, y, z of the station, then records of u32 time, u8 satellite, f32 metres.
constexpr size_t kCorrectionHeaderSize = 24, kCorrectionSize = 9;
struct RangeCorrection {
    uint32_t gpsTime = 0;  // seconds since the GPS epoch
    uint8_t satellite = 0;
    float metres = 0;
};
std::optional<Ecef> ReadStationPosition(const std::string& path);
// Creates the file when it is missing. False when it cannot be written.
bool WriteStationPosition();
void RecordCorrections(std::span<const RangeCorrection> corrections);

// Fills empty entries with the newest records of the ".eph" file, which is created when missing, and names each such
// satellite to `loaded`. False when the file cannot be opened.
bool ReloadEphemerides(BaseReceiverTables& tables, const std::function<void(int satellite)>& loaded = {});
// Puts it into the table, and with `record` into the file. False when the table has it already.
bool KeepEphemeris(BaseReceiverTables& tables, const Ephemeris& ephemeris, bool record);

// A TSIP receiver as the base, and the data of its reports 58, 5A and 83.
void StartTsipBaseStation(int port);
void StoreEphemeris(int port, std::string_view data);
void StoreRawMeasurement(int port, std::string_view data);
void ComputeTsipCorrections(int port, std::string_view data);

// The receiver of 16-bit binary messages as the base.
void StartBinaryBaseStation(int port);
void ReadDgpsPackets(int port);
