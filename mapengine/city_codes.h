// The city files that lie beside the maps, and the state codes that version-2 maps name them by.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/byte_reader.h"

constexpr int kLastStateCode = 72;
constexpr int kNoState = 100;

// The two letters of a numeric US state code; empty for any other number.
std::string StateAbbreviation(int stateCode);
// The reverse, in any letter case; kNoState for any other text.
int FindStateCode(std::string_view abbreviation);

// A city file is sorted by code; a code may come again with another name of the same city.
struct CityCodeRecord {
    uint32_t code = 0;  // 0: names no city
    std::string name;
};
constexpr size_t kCityRecordSize = 56;
std::vector<CityCodeRecord> ReadCityRecords(ByteSpan cityFile);  // without those of code 0

// The first name of a code; empty for 0 and for a code that is not there.
std::string FindCityName(ByteSpan cityFile, uint32_t code);

// "citycode." and the suffix, in the folder of the map.
std::string CityFilePath(const std::string& mapPath, std::string_view suffix);
