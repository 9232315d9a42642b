// Addresses on a version-2 map: of a point, of a house number, of a crossing.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "mapengine/legend.h"
#include "mapengine/version2/map_files2.h"
#include "mapengine/version2/merged_names.h"

// The nearest street closer than `radius` metres.
std::optional<StreetAddressRecord> FindAddressAtPointV2(const std::string& basePath, int32_t lat, int32_t lon,
                                                        double radius);

// The place of a house, a little to its side of the street; the start of the street for number 0.
std::optional<GeoPoint> LocateAddressV2(uint32_t houseNumber, const MergedNameEntry& street);
std::optional<GeoPoint> LocateIntersectionV2(const MergedNameEntry& street, const MergedNameEntry& crossStreet);
bool StreetInCitiesV2(const MergedNameEntry& street, std::span<const uint32_t> cityCodes);
