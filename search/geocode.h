// From the words of an address to its position.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "mapengine/version2/merged_names.h"
#include "shell/view/map_sets.h"

// The names of the version-2 map with this path, or else of those with this file name, from the first that is not below
// `start`.
MergedNameWalk WalkStreetsOfMap(const std::string& mapName, const std::string& start);

struct StreetMatch {
    int count = 0;  // 0 none, 1 unique, more ambiguous
    MergedNameEntry first;
};

// The streets of a version-2 map that begin with the text; a name that is the whole text makes the match unique.
// With city codes or a further text, only those count that run through one of the cities and contain the text.
StreetMatch MatchStreetName(const std::string& street, const std::string& mapName,
                            std::span<const uint32_t> cityCodes = {}, const std::string& containing = {});

// Confines the street, and the cross street if there is one, to a city that they run through: the one of that name, or
// else the first that begins so. False when there is none.
bool ConfineToCity(const std::string& city, MergedNameEntry& street, MergedNameEntry* crossStreet);

// On a version-2 map houses have plain numbers: "12A" gives 12, a text without a number one that no house has, and an
// empty text 0, the start of the street.
uint32_t PlainHouseNumber(const std::string& text);

// The place of a house on a map of either version. Without one gGeocodeError says why.
std::optional<GeoPoint> LocateHouse(const MapListEntry& map, const std::string& city, const std::string& street,
                                    const std::string& house);

// Answers a request like "/# 12 /S Main St /C Alderford /T town" (/X cross street, /R radius in miles) with
// "0,latitude,longitude", with the position and the corners of the radius, or with a negative code. Shows nothing.
std::string GeocodeAddressString(std::string_view request);

// "latitude,longitude", and with a radius above 0 its south-west and north-east corners behind that.
std::string PositionWithRadius(GeoPoint point, double miles);
