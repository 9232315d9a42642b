// The names of cities and towns that the operator has put on the map: the table "tags.db" and its names in "tags.nam".
#pragma once

#include "mapengine/store/record_table.h"

enum PlaceClass : uint8_t { kMainCity, kSecondaryCity, kTown, kSmallTown };

#pragma pack(push, 1)
struct PlaceTagRecord {
    int32_t latitude = 0;
    int32_t longitude = 0;
    uint32_t nameOffset = 0;
    uint32_t unused = 0;
    uint8_t placeClass = kMainCity;
};
#pragma pack(pop)
static_assert(sizeof(PlaceTagRecord) == 17);

constexpr size_t kMaxPlaceName = 49;

// Sorted by latitude. Only the functions below change it.
inline RecordTable<PlaceTagRecord> gPlaceTags;

void LoadPlaceTags();
// Writes the table when it has changed; false when that fails.
bool SavePlaceTags();

// Empty when the record points outside the file of names.
std::string PlaceTagName(const PlaceTagRecord& tag);

// In any letter case; null when there is none.
const PlaceTagRecord* FindPlaceTagByName(const std::string& name);

// Null when there is none within 100 km.
const PlaceTagRecord* FindNearestPlaceTag(int32_t latitude, int32_t longitude);

// Both save the table. False when a file cannot be written.
bool AddPlaceTag(int32_t latitude, int32_t longitude, const std::string& name, PlaceClass placeClass);
bool DeletePlaceTag(int index);
