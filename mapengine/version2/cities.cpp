// Finds the city files of version-2 maps and keeps the cities of the street being searched.
#include "mapengine/version2/cities.h"

#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/version2/map_files2.h"

namespace {

using CityKey = std::pair<uint32_t, uint8_t>;  // city code, state code

struct StreetCityTable {
    std::vector<StreetCity> cities;  // of the street; one entry for each name of a city
    std::set<CityKey> marked;
    size_t nextMatch = 0;
    std::vector<CityCodeRecord> mapCities;  // of the selected file
    uint8_t mapState = 0;
    size_t nextMapCity = 0;

    bool IsMarked(const StreetCity& city) const { return marked.contains({city.cityCode, city.stateCode}); }
} gTable;

std::string MapName(const std::string& mapPath) {
    const std::string name = FileNamePart(mapPath);
    return name.substr(0, name.find('.'));
}

MapFile OpenFirstCityFile(const std::string& mapPath, std::initializer_list<std::string> suffixes) {
    for (const std::string& suffix : suffixes) {
        if (suffix.empty()) continue;
        if (MapFile file = OpenMapFile(CityFilePath(mapPath, suffix))) return file;
    }
    return {};
}

MapFile OpenCityFileOfState(const std::string& mapPath, int stateCode) {
    return OpenFirstCityFile(mapPath, {StateAbbreviation(stateCode), Format("%02d", stateCode), MapName(mapPath)});
}

void SelectMap(const std::string& mapPath) {
    const MapFile own = OpenFirstCityFile(mapPath, {MapName(mapPath)});
    gTable.mapState = own ? FindStateCode(MapName(mapPath)) : 0;
    gTable.mapCities = ReadCityRecords((own ? own : OpenFirstCityFile(mapPath, {"00"})).Bytes());
}

std::set<CityKey> CitiesOf(const MergedNameEntry& street) {
    std::set<CityKey> keys;
    for (const LinkedSegment& linked : ReadStreetSegments(street.basePath, street.streetKey)) {
        keys.emplace(linked.segment.cityCode, linked.segment.stateCode);
    }
    return keys;
}

}  // namespace

std::string LookupCityNameV2(const std::string& mapPath, int stateCode, int32_t cityCode) {
    return cityCode > 0 ? FindCityName(OpenCityFileOfState(mapPath, stateCode).Bytes(), cityCode) : "";
}

std::vector<uint32_t> FindCityCodesByName(const std::string& mapPath, int stateCode, const std::string& prefix) {
    std::vector<uint32_t> codes;
    for (const CityCodeRecord& city :
         ReadCityRecords(OpenFirstCityFile(mapPath, {MapName(mapPath), Format("%02d", stateCode)}).Bytes())) {
        if (StartsWithNoCase(city.name, prefix)) codes.push_back(city.code);
    }
    return codes;
}

bool FindStreetCities(const MergedNameEntry& street) {
    gTable = {};
    gTable.marked = CitiesOf(street);
    if (gTable.marked.empty()) return false;
    std::set<uint8_t> states;
    for (const auto& [cityCode, stateCode] : gTable.marked) states.insert(stateCode);
    for (uint8_t stateCode : states) {
        for (const CityCodeRecord& record : ReadCityRecords(OpenCityFileOfState(street.basePath, stateCode).Bytes())) {
            const StreetCity city{record.code, stateCode, record.name};
            if (gTable.IsMarked(city)) gTable.cities.push_back(city);
        }
    }
    SelectMap(street.basePath);
    return true;
}

int MarkStreetCities(const MergedNameEntry& street) {
    const std::set<CityKey> own = CitiesOf(street);
    gTable.marked.clear();
    gTable.nextMatch = gTable.nextMapCity = 0;
    int count = 0;
    for (const StreetCity& city : gTable.cities) {
        if (!own.contains({city.cityCode, city.stateCode})) continue;
        gTable.marked.emplace(city.cityCode, city.stateCode);
        ++count;
    }
    return count;
}

std::optional<StreetCity> NextStreetMatch() {
    while (gTable.nextMatch < gTable.cities.size()) {
        const StreetCity& city = gTable.cities[gTable.nextMatch++];
        if (gTable.IsMarked(city)) return city;
    }
    return std::nullopt;
}

bool SelectCityCodeFile(const std::vector<std::string>& mapPaths, const std::string& text) {
    gTable = {};
    std::vector<std::string> matches;
    for (const std::string& path : mapPaths) {
        if (EqualsNoCase(FileNamePart(path), text)) {
            matches = {path};
            break;
        }
        if (StartsWithNoCase(FileNamePart(path), text)) matches.push_back(path);
    }
    if (matches.size() == 1) SelectMap(matches.front());
    return matches.size() == 1;
}

std::optional<StreetCity> NextMapCity() {
    while (gTable.nextMapCity < gTable.mapCities.size()) {
        const CityCodeRecord& record = gTable.mapCities[gTable.nextMapCity++];
        const StreetCity city{record.code, gTable.mapState, record.name};
        if (!gTable.IsMarked(city)) return city;
    }
    return std::nullopt;
}
