// A TSIP receiver as the base station: corrections from its raw measurements.
#include <vector>

#include "model/options.h"
#include "receivers/differential/base_station.h"
#include "receivers/differential/solution.h"
#include "receivers/fixes.h"
#include "receivers/tsip.h"

namespace {

constexpr double kMetresPerCodeStep = 18.3158;  // a sixteenth of a chip
constexpr uint8_t kSetOptions = 0x35;

struct Measurement {
    double time = -1;  // of the week
    float codePhase = 0;
};
BySatellite<Measurement> gMeasurements;

bool IsRecording() {
    return gRecordDgpsFiles == kOptionOn;
}

}  // namespace

void StartTsipBaseStation(int port) {
    const auto refresh = [port](int satellite) { RequestSatelliteData(port, kEphemerisData, satellite); };
    if (IsRecording() && !ReloadEphemerides(gBaseStation.tsip, refresh)) return;
    // From now on it reports earth-centred positions in double precision, and raw measurements.
    if (WriteStationPosition()) SendTsipPacket(port, kSetOptions, std::string{0x11, 0, 0, 1});
}

// Operation 2, data type, satellite, length, the ephemeris.
void StoreEphemeris(int, std::string_view data) {
    if (data.size() != 4 + kEphemerisSize || data[0] != 2 || data[1] != kEphemerisData) return;
    Ephemeris ephemeris = ReadEphemeris(data.substr(4), ByteOrder::Big);
    ephemeris.week =
        uint16_t((LatestEra(kGpsEpoch + int64_t{ephemeris.week} * kSecondsPerWeek) - kGpsEpoch) / kSecondsPerWeek);
    if (ephemeris.collectedAt >= 0) KeepEphemeris(gBaseStation.tsip, ephemeris, IsRecording());
}

// u8 satellite; f32 sample length, signal level, code phase and Doppler; f64 time.
void StoreRawMeasurement(int port, std::string_view data) {
    ByteReader in(data);
    const int satellite = in.U8();
    if (!IsSatellite(satellite)) return;
    gMeasurements[satellite].codePhase = ReadTsipFloat(in.Skip(8));
    gMeasurements[satellite].time = ReadTsipDouble(in.Skip(4));
    if (gBaseStation.tsip.ephemerides[satellite].satellite == 0) RequestSatelliteData(port, kEphemerisData, satellite);
}

// f64 x, y, z and clock bias in metres; f32 time.
void ComputeTsipCorrections(int, std::string_view data) {
    ByteReader in(data);
    const Ecef receiver{ReadTsipDouble(in), ReadTsipDouble(in), ReadTsipDouble(in)};
    const double clockBias = ReadTsipDouble(in);
    const float time = ReadTsipFloat(in);
    BaseReceiverTables& tables = gBaseStation.tsip;
    tables.corrections = {};
    if (gBaseStation.name.empty() || !(time >= 0 && time <= kSecondsPerWeek)) return;

    std::vector<RangeCorrection> records;
    for (uint8_t satellite = 1; satellite <= kSatelliteCount; ++satellite) {
        const Measurement& measurement = gMeasurements[satellite];
        // The time of the fix has only single precision.
        if (!(std::fabs(measurement.time - time) < 1.0 / 16)) continue;
        const Ephemeris& ephemeris = tables.ephemerides[satellite];
        const auto state = SatellitePosition(ephemeris, time - kSignalTravelSeconds);
        if (!state) continue;
        const double range = WholePseudoRange(*state, receiver, measurement.codePhase * kMetresPerCodeStep + clockBias);
        const float metres = AsCorrection(Distance(state->position, gBaseStation.position) - range);
        tables.corrections[satellite] = metres;
        records.push_back({ephemeris.week * uint32_t{kSecondsPerWeek} + uint32_t(time), satellite, metres});
    }
    if (IsRecording()) RecordCorrections(records);
}
