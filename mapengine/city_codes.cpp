// The city files and the table of state codes.
#include "mapengine/city_codes.h"

#include "base/files.h"
#include "base/text.h"
#include "mapengine/map_file.h"

namespace {

constexpr std::string_view kStates[kLastStateCode + 1] = {
    "",   "AL", "AK", "",   "AZ", "AR", "CA", "",   "CO", "CT",  //
    "DE", "DC", "FL", "GA", "",   "HI", "ID", "IL", "IN", "IA",  //
    "KS", "KY", "LA", "ME", "MD", "MA", "MI", "MN", "MS", "MO",  //
    "MT", "NE", "NV", "NH", "NJ", "NM", "NY", "NC", "ND", "OH",  //
    "OK", "OR", "PA", "",   "RI", "SC", "SD", "TN", "TX", "UT",  //
    "VT", "VA", "",   "WA", "WV", "WI", "WY", "",   "",   "",    //
    "",   "",   "",   "",   "",   "",   "",   "",   "",   "",    //
    "",   "",   "PR"};

CityCodeRecord ReadCityRecord(ByteSpan cityFile, size_t number) {
    ByteReader reader(cityFile, number * kCityRecordSize);
    return {reader.U32(), reader.Text(kCityRecordSize - sizeof(uint32_t))};
}

}  // namespace

std::string StateAbbreviation(int stateCode) {
    return stateCode >= 0 && stateCode <= kLastStateCode ? std::string(kStates[stateCode]) : "";
}

int FindStateCode(std::string_view abbreviation) {
    for (int code = 0; code <= kLastStateCode && !abbreviation.empty(); ++code) {
        if (EqualsNoCase(kStates[code], abbreviation)) return code;
    }
    return kNoState;
}

std::vector<CityCodeRecord> ReadCityRecords(ByteSpan cityFile) {
    std::vector<CityCodeRecord> cities;
    for (size_t number = 0; number < cityFile.size() / kCityRecordSize; ++number) {
        CityCodeRecord city = ReadCityRecord(cityFile, number);
        if (city.code != 0) cities.push_back(std::move(city));
    }
    return cities;
}

std::string FindCityName(ByteSpan cityFile, uint32_t code) {
    const size_t number = FirstRecordNotBelow(cityFile.size() / kCityRecordSize, [&](size_t at) {
        return ByteReader(cityFile, at * kCityRecordSize).U32() < code;
    });
    const CityCodeRecord city = ReadCityRecord(cityFile, number);
    return code != 0 && city.code == code ? city.name : "";
}

std::string CityFilePath(const std::string& mapPath, std::string_view suffix) {
    return FolderPart(mapPath) + "citycode." + std::string(suffix);
}
