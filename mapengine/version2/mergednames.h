// The street names of several version-2 maps as one alphabetical list.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "mapengine/citycodes.h"

constexpr int32_t kAnyCity = -1;

// A street of one map. The searches take state and city as a filter.
struct MergedNameEntry {
    uint32_t streetKey = 0;
    std::string basePath;
    std::string name;
    uint8_t stateCode = kNoState;
    int32_t cityCode = kAnyCity;
};

// Starts the walk at the first name not below `start`, over the maps whose file name begins with `fileFilter`.
// The set of maps is that of the first call after CloseMergedNameList.
void OpenMergedNameList(const std::vector<std::string>& basePaths, const std::string& start,
                        const std::string& fileFilter);
std::optional<MergedNameEntry> NextMergedName();
void CloseMergedNameList();

// For the next segment of the street that lies in the state and in one of the cities, that city; 0 when none is left.
// `restart` begins at the first segment and is cleared.
uint32_t NextStreetCityV2(bool& restart, const std::string& basePath, uint32_t streetKey,
                          std::span<const uint32_t> cityCodes, int stateCode);
