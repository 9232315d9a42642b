// The street and the area at a point, among all vector maps. Asking about the same point again costs nothing.
#pragma once

#include <optional>

#include "mapengine/draw/polygon_layer.h"

struct PointAddressRecord : StreetAddressRecord {
    int map = 0;  // its place in gVectorMapList

    const std::string& CityOrSecond() const { return city.empty() ? secondCity : city; }
    bool HasTwoCities() const { return !city.empty() && !secondCity.empty() && city != secondCity; }
};

struct AreaAtPoint : AreaPolygon {
    int map = 0;
};

// A vehicle or a mark this near to a street is on it.
constexpr double kOnStreetMetres = 60;

// The nearest street closer than `radius` metres. One on a map that is drawn at the present scale wins over a nearer
// one of a later map that is not, unless it is kOnStreetMetres farther off.
std::optional<PointAddressRecord> FindNearestStreet(int32_t latitude, int32_t longitude,
                                                    double radius = kOnStreetMetres, bool namedOnly = false);

// The street that the operator sees at the point: the radius grows with the scale of the main map.
std::optional<PointAddressRecord> FindStreetPointedAt(int32_t latitude, int32_t longitude);

// The wide search, for a point far from every street: the nearest named one within 25 km.
std::optional<PointAddressRecord> FindNearestStreetFixed(int32_t latitude, int32_t longitude);

// Of the first map that has an area there.
std::optional<AreaAtPoint> FindAreaForPoint(int32_t latitude, int32_t longitude);

// To be called when the list of maps or the content of one changes.
void ForgetFoundStreets();
