// The two files of the base station.
#include "receivers/differential/base_station.h"

#include "base/byte_writer.h"
#include "platform/file.h"

namespace {

// A record that a crash has cut short is overwritten, or it would shift all that follow.
void AppendRecords(const std::string& path, size_t headerSize, size_t recordSize, std::string_view records) {
    File file(path, FileMode::UpdateOrCreate);
    const size_t size = std::max<size_t>(file.Size(), headerSize);
    file.WriteAt(i64(size - (size - headerSize) % recordSize), records.data(), records.size());
}

}  // namespace

std::optional<Ecef> ReadStationPosition(const std::string& path) {
    std::array<uint8_t, kCorrectionHeaderSize> header{};
    if (File(path, FileMode::Read).Read(header.data(), header.size()) != header.size()) return {};
    ByteReader in(header);
    return Ecef{in.F64(), in.F64(), in.F64()};
}

bool WriteStationPosition() {
    ByteWriter header;
    header.F64(gBaseStation.position.x).F64(gBaseStation.position.y).F64(gBaseStation.position.z);
    return File(gBaseStation.CorrectionFile(), FileMode::UpdateOrCreate).Write(AsText(header.bytes));
}

void RecordCorrections(std::span<const RangeCorrection> corrections) {
    if (corrections.empty()) return;
    if (!ReadStationPosition(gBaseStation.CorrectionFile()) && !WriteStationPosition()) return;
    ByteWriter out;
    for (const auto& [time, satellite, metres] : corrections) out.U32(time).U8(satellite).F32(metres);
    AppendRecords(gBaseStation.CorrectionFile(), kCorrectionHeaderSize, kCorrectionSize, AsText(out.bytes));
}

bool ReloadEphemerides(BaseReceiverTables& tables, const std::function<void(int)>& loaded) {
    const File file(gBaseStation.EphemerisFile(), FileMode::UpdateOrCreate);
    std::string record(kEphemerisSize, '\0');
    for (i64 index = file.Size() / i64{kEphemerisSize} - 1; index >= 0; --index) {
        file.ReadAt(index * i64{kEphemerisSize}, record.data(), record.size());
        const Ephemeris ephemeris = ReadEphemeris(record);
        if (!IsSatellite(ephemeris.satellite)) continue;
        if (tables.ephemerides[ephemeris.satellite].satellite != 0) break;
        tables.ephemerides[ephemeris.satellite] = ephemeris;
        if (loaded) loaded(ephemeris.satellite);
    }
    return bool(file);
}

bool KeepEphemeris(BaseReceiverTables& tables, const Ephemeris& ephemeris, bool record) {
    if (!IsSatellite(ephemeris.satellite)) return false;
    Ephemeris& kept = tables.ephemerides[ephemeris.satellite];
    if (kept.satellite != 0 && kept.issue == ephemeris.issue && kept.week == ephemeris.week) return false;
    kept = ephemeris;
    if (record && !gBaseStation.name.empty())
        AppendRecords(gBaseStation.EphemerisFile(), 0, kEphemerisSize, EphemerisBytes(ephemeris));
    return true;
}
