// Finds streets, house numbers and crossings by name on a version-3 map.
// An empty city name or postal text means "any".
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "mapengine/legend.h"
#include "mapengine/version3/map_files3.h"

enum GeocodeError {
    kGeocodeOk = 0,
    kMapFileMissing = -1,
    kCityUnknown = -2,
    kStreetUnknown = -3,
    kCrossStreetUnknown = -4,
    kHouseTextWithoutNumber = -5,
    kStreetNotInCity = -6,
    kCrossStreetNotInCity = -7,
    kHouseNumberNotOnStreet = -8,
    kStreetsDoNotCross = -9,
    kStreetNotInPostalArea = -10,
    kCrossStreetNotInPostalArea = -11,
};
// Why the last LocateAddress, LocateIntersection, CollectBuildingRanges or FindCityCodes gave nothing.
inline int gGeocodeError = kGeocodeOk;

// The place of a house, a little to its side of the street; the start of the street for an empty house text.
std::optional<GeoPoint> LocateAddress(const std::string& basePath, const std::string& city, const std::string& postal,
                                      const std::string& street, const std::string& house);
std::optional<GeoPoint> LocateIntersection(const std::string& basePath, const std::string& city,
                                           const std::string& postal, const std::string& street,
                                           const std::string& crossStreet);

struct BuildingRangeEntry {
    GeoPoint start{};
    std::array<uint32_t, 2> cities{};
    std::array<uint32_t, 2> postalCodes{};
    std::string prefix;
    std::string suffix;
    uint32_t first = 0;
    uint32_t second = 0;
    char numbering = ' ';  // 'E' even, 'O' odd, 'M' every number, blank for a single one
};
std::vector<BuildingRangeEntry> CollectBuildingRanges(const std::string& basePath, const std::string& city,
                                                      const std::string& postal, const std::string& street);

// The codes of the cities of that name; when there is none, of those whose name begins with that word.
std::vector<uint32_t> FindCityCodes(const std::string& basePath, const std::string& city);
// The codes of the cities that the street runs through, ascending.
std::vector<uint32_t> FindStreetSegments(const std::string& basePath, const std::string& street);
// No codes, or postal code 0, means "any".
bool StreetInCities(const std::string& basePath, const std::string& street, std::span<const uint32_t> cityCodes,
                    uint32_t postalCode);
uint32_t ParsePostalCode(const std::string& text);

struct HouseNumber {
    std::string prefix;
    int64_t number = -1;  // without a digit
    std::string suffix;
};
HouseNumber SplitHouseNumber(const std::string& text);

// Walks the names of one map in order, from the first that is not below `start`.
class StreetNameWalk {
public:
    StreetNameWalk(const std::string& basePath, const std::string& start);
    std::optional<std::string> Next(const std::string& containing = {});

private:
    MapFile names_;
    size_t offset_;
};

// Visits every part inside the box that a view of that width shows, until the visitor answers true.
using MapStreetVisitor = std::function<bool(std::string_view name, const std::string& city, const StreetPart& part,
                                            const StreetStyleRecord& style)>;
void EnumerateMapStreets(const std::string& basePath, const std::string& legendPath, const MapBounds& box,
                         double viewWidthMetres, const MapStreetVisitor& visit);
