// The cities of version-2 maps: their names, those that a street runs through, and the others of its map.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mapengine/version2/merged_names.h"

// From the city file named after the state's letters, its number or the map. Empty when the city is not known.
std::string LookupCityNameV2(const std::string& mapPath, int stateCode, int32_t cityCode);

// The codes of the cities whose names begin with the prefix, in file order.
std::vector<uint32_t> FindCityCodesByName(const std::string& mapPath, int stateCode, const std::string& prefix);

struct StreetCity {
    uint32_t cityCode = 0;
    uint8_t stateCode = 0;
    std::string name;
};

// Remembers and marks the cities of the street and selects the city file of its map. False when it has no segment.
bool FindStreetCities(const MergedNameEntry& street);
// Leaves marked only the remembered cities that this street runs through too, and counts them.
int MarkStreetCities(const MergedNameEntry& street);
// Walks the marked cities.
std::optional<StreetCity> NextStreetMatch();

// Forgets the street and selects the city file of the map whose file name is, or alone begins with, the text.
bool SelectCityCodeFile(const std::vector<std::string>& mapPaths, const std::string& text);
// Walks the cities of the selected file that are not marked.
std::optional<StreetCity> NextMapCity();
