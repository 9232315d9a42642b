// The readers of the organisation's tables, and the writers of those that the operator changes.
#include "model/organisation.h"

#include <algorithm>

#include "base/byte_writer.h"
#include "base/files.h"
#include "base/scan.h"
#include "platform/file.h"

namespace {

constexpr size_t kTextField = 20;  // of territories, truck types and valid addresses
constexpr size_t kMaxSwitchText = 79;

// A line "id,name".
std::optional<NamedId> ParseNamedId(const std::string& line) {
    NamedId entry;
    if (Scan(line, "%lu,%19[^\r\n]", entry.id, entry.name) != 2) return {};
    return entry;
}

void ReadSwitchFile(const char* file, std::span<SwitchText> texts) {
    const bool exists = FileExists(file);
    std::vector<std::string> lines = LinesOf(file);
    lines.resize(texts.size());
    for (size_t i = 0; i < texts.size(); ++i) {
        const bool flagged = lines[i].starts_with('$');
        texts[i] = {exists ? lines[i].substr(flagged, kMaxSwitchText)
                           : Format(i % 2 == 0 ? "Input%d On" : "Input%d Off", i / 2 + 1),
                    flagged};
    }
}

}  // namespace

const Territory* FindTerritoryOf(uint32_t subTerritoryId) {
    for (const Territory& territory : gTerritories)
        if (std::ranges::count(territory.subTerritories, subTerritoryId, &NamedId::id) > 0) return &territory;
    return nullptr;
}

void ReadTerritories() {
    gTerritories.clear();
    for (const std::string& line : LinesOf("Territor")) {
        const std::optional<NamedId> entry = ParseNamedId(line);
        if (!entry) continue;
        if (!line.starts_with(' '))
            gTerritories.push_back({entry->name, entry->id, {}});
        else if (!gTerritories.empty())
            gTerritories.back().subTerritories.push_back(*entry);
    }
}

void ReadTruckTypes() {
    gTruckTypes.clear();
    for (const std::string& line : LinesOf("Trucktyp"))
        if (const std::optional<NamedId> entry = ParseNamedId(line)) gTruckTypes.push_back(*entry);
}

void ReadValidIps() {
    gValidIps.clear();
    for (const std::string& line : LinesOf("Validips")) {
        ValidIpRecord record;
        if (Scan(line, "%s %s %s", record.address, record.login, record.password) == 0) continue;
        for (std::string* text : {&record.address, &record.login, &record.password})
            *text = text->substr(0, kTextField - 1);
        gValidIps.push_back(record);
    }
}

void ReadStatusColours() {
    const std::vector<std::string> fields = SplitFields(ReadWholeFile("StatusColors.txt").value_or(""));
    if (fields.size() < gStatusColours.size()) return;
    for (size_t i = 0; i < gStatusColours.size(); ++i) Scan(fields[i], "%ld", gStatusColours[i]);
}

void ReadTemperatureText() {
    const std::string bytes = ReadWholeFile(kTemperatureTextFile).value_or("");
    ByteReader reader(bytes);
    for (std::string& name : gTemperatureNames) name = ReadField(reader, kSensorNameField);
}

bool WriteTemperatureText(const std::array<std::string, 7>& names) {
    ByteWriter file;
    for (const std::string& name : names) file.Text(name, kSensorNameField);
    return ReplaceFile(kTemperatureTextFile, AsText(file.bytes));
}

void ReadEventManagement() {
    gEventManagement = kUntoldEventManagement;
    File(kEventManagementFile, FileMode::Read).Read(gEventManagement.data(), gEventManagement.size());
}

void ReadExclusiveTracks() {
    const std::string bytes = ReadWholeFile(kExclusiveTracksFile).value_or("");
    ByteReader reader(bytes);
    gExclusiveTracks = {};
    const uint32_t count = reader.U32();
    for (size_t i = 0; i < kMostExclusiveTerritories; ++i) {
        const std::string name = ReadField(reader, kTextField);
        if (i < count && reader.Ok()) gExclusiveTracks.territories.push_back(name);
    }
    gExclusiveTracks.locationOnlyOnDuty = reader.U8() != 0;
}

bool WriteExclusiveTracks() {
    std::vector<std::string> names = gExclusiveTracks.territories;
    ByteWriter file;
    file.U32(names.size());
    names.resize(kMostExclusiveTerritories);
    for (const std::string& name : names) file.Text(name, kTextField);
    file.U8(gExclusiveTracks.locationOnlyOnDuty);
    return ReplaceFile(kExclusiveTracksFile, AsText(file.bytes));
}

void ReadSwitchTexts() {
    ReadSwitchFile("switches", gSwitchTexts);
}

void ReadSwitchTexts1000() {
    ReadSwitchFile("switches1000", gSwitchTexts1000);
}

void ClearOrganisationTables() {
    gTerritories.clear();
    gTruckTypes.clear();
    gTrailers.clear();
    gValidIps.clear();
    gTemperatureNames = {};
    gEventManagement = kUntoldEventManagement;
    gExclusiveTracks = {};
}
