// The street names of several version-2 maps as one alphabetical list.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "mapengine/city_codes.h"
#include "mapengine/map_file.h"

constexpr int32_t kAnyCity = -1;

// A street of one map. The searches take state and city as a filter.
struct MergedNameEntry {
    uint32_t streetKey = 0;
    std::string basePath;
    std::string name;
    uint8_t stateCode = kNoState;
    int32_t cityCode = kAnyCity;
};

// Walks the names from the first that is not below `start`. Maps of another version add none.
class MergedNameWalk {
public:
    MergedNameWalk(const std::vector<std::string>& basePaths, const std::string& start);
    std::optional<MergedNameEntry> Next();

private:
    struct NameFile {
        std::string basePath;
        MapFile names;
        size_t offset = 0;

        bool Exhausted() const { return offset + 1 >= names.Bytes().size(); }
        std::string_view Name() const { return StreetNameAt(names.Bytes(), offset); }
    };
    std::vector<NameFile> files_;
};

// For the next segment of the street that lies in the state and in one of the cities, that city; 0 when none is left.
// `restart` begins at the first segment and is cleared.
uint32_t NextStreetCityV2(bool& restart, const std::string& basePath, uint32_t streetKey,
                          std::span<const uint32_t> cityCodes, int stateCode);
