// Turns a point into a street address on a version-3 map.
#pragma once

#include <optional>
#include <string>

#include "mapengine/address_record.h"

// The nearest street closer than `radius` metres. Styles that the legend never shows are passed over (an empty legend
// path: none is); so are railways and unnamed streets with `namedOnly`.
std::optional<StreetAddressRecord> FindAddressAtPoint(const std::string& basePath, int32_t lat, int32_t lon,
                                                      double radius, const std::string& legendPath, bool namedOnly);
