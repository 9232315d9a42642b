// Matches typed street names and answers the address requests of other programs.
#include "search/geocode.h"

#include <cmath>

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "base/text.h"
#include "mapengine/version2/cities.h"
#include "mapengine/version2/lookup.h"
#include "mapengine/version3/lookup.h"

namespace {

constexpr int kMatchLimit = 10;

// Beside the codes of GeocodeError.
constexpr int kNoSwitches = -10, kNoStreetOrMap = -11, kStreetAmbiguous = -13, kCrossStreetAmbiguous = -14;

struct Request {
    std::string street, crossStreet, city, map, houseText;
    int32_t house = 0;
    double miles = 0;
};

Request ParseRequest(std::string_view text) {
    Request request;
    const std::vector<std::string> fields = SplitFields(text, '/');
    for (const std::string& field : std::span(fields).subspan(1)) {
        if (field.empty()) continue;
        const std::string value = Trimmed(field.substr(1));
        const char letter = ToLowerCase(field)[0];
        if (letter == 's') request.street = value;
        if (letter == 'c') request.city = value;
        if (letter == 't') request.map = value;
        if (letter == 'r') Scan(value, "%f", request.miles);
        if (letter == 'x' && request.house == 0) request.crossStreet = value == "0" ? "" : value;
        if (letter == '#' && request.crossStreet.empty()) {
            Scan(value, "%d", request.house);
            request.houseText = request.house == 0 ? "" : value;
        }
    }
    return request;
}

std::string FoundAnswer(GeoPoint point, double miles) {
    return (miles <= 0 ? "0," : "") + PositionWithRadius(point, miles);
}

std::string AnswerOnVersion2(const Request& request, const MapListEntry& map) {
    if (!request.city.empty() && !map.driveReady) return std::to_string(kNoStreetOrMap);
    StreetMatch street = MatchStreetName(request.street, request.map), cross;
    if (street.count != 1) return std::to_string(street.count == 0 ? int{kStreetUnknown} : kStreetAmbiguous);

    const bool crossing = !request.crossStreet.empty();
    if (crossing) cross = MatchStreetName(request.crossStreet, request.map);
    if (crossing && cross.count != 1)
        return std::to_string(cross.count == 0 ? int{kCrossStreetUnknown} : kCrossStreetAmbiguous);
    if (!request.city.empty() && !ConfineToCity(request.city, street.first, crossing ? &cross.first : nullptr))
        return std::to_string(kStreetNotInCity);

    const auto point =
        crossing ? LocateIntersectionV2(street.first, cross.first) : LocateAddressV2(request.house, street.first);
    if (point) return FoundAnswer(*point, request.miles);
    return std::to_string(crossing ? kStreetsDoNotCross : kHouseNumberNotOnStreet);
}

std::string AnswerOnVersion3(const Request& request, const MapListEntry& map) {
    const auto point = request.crossStreet.empty()
                           ? LocateAddress(map.path, request.city, "", request.street, request.houseText)
                           : LocateIntersection(map.path, request.city, "", request.street, request.crossStreet);
    return point ? FoundAnswer(*point, request.miles) : std::to_string(gGeocodeError);
}

}  // namespace

MergedNameWalk WalkStreetsOfMap(const std::string& mapName, const std::string& start) {
    if (std::ranges::count(gVectorMapList, mapName, &MapListEntry::path) > 0) return {{mapName}, start};
    std::vector<std::string> paths;
    for (const MapListEntry& map : gVectorMapList)
        if (EqualsNoCase(FileNamePart(map.path), mapName) && !std::ranges::count(paths, map.path))
            paths.push_back(map.path);
    return {paths, start};
}

StreetMatch MatchStreetName(const std::string& street, const std::string& mapName, std::span<const uint32_t> cityCodes,
                            const std::string& containing) {
    StreetMatch match;
    bool exact = false;
    for (MergedNameWalk walk = WalkStreetsOfMap(mapName, street); match.count < kMatchLimit;) {
        std::optional<MergedNameEntry> entry = walk.Next();
        if (!entry || !StartsWithNoCase(entry->name, street)) break;
        exact |= entry->name.size() == street.size();
        if (FindTextNoCase(entry->name, containing) == std::string::npos) continue;
        if (!cityCodes.empty()) {
            bool restart = true;
            entry->cityCode = NextStreetCityV2(restart, entry->basePath, entry->streetKey, cityCodes,
                                               FindStateCode(FileNamePart(mapName)));
            if (entry->cityCode == 0) continue;
        }
        if (match.count++ == 0) match.first = *entry;
    }
    if (exact) match.count = std::min(match.count, 1);
    return match;
}

bool ConfineToCity(const std::string& city, MergedNameEntry& street, MergedNameEntry* crossStreet) {
    FindStreetCities(street);
    if (crossStreet) MarkStreetCities(*crossStreet);
    std::optional<StreetCity> chosen;
    while (const auto found = NextStreetMatch()) {
        const bool isWhole = EqualsNoCase(found->name, city);
        if (isWhole || (!chosen && StartsWithNoCase(found->name, city))) chosen = found;
        if (isWhole) break;
    }
    if (!chosen) return false;
    for (MergedNameEntry* entry : {&street, crossStreet}) {
        if (!entry) continue;
        entry->stateCode = chosen->stateCode;
        entry->cityCode = chosen->cityCode;
    }
    return true;
}

uint32_t PlainHouseNumber(const std::string& text) {
    int32_t number = 0;
    if (!text.empty() && Scan(text, "%ld", number) != 1) number = -1;
    return uint32_t(number);
}

std::optional<GeoPoint> LocateHouse(const MapListEntry& map, const std::string& city, const std::string& street,
                                    const std::string& house) {
    if (map.version3) return LocateAddress(map.path, city, "", street, house);
    StreetMatch match = MatchStreetName(street, map.path);
    gGeocodeError = kHouseNumberNotOnStreet;
    if (match.count == 0)
        gGeocodeError = kStreetUnknown;
    else if (!city.empty() && !ConfineToCity(city, match.first, nullptr))
        gGeocodeError = kStreetNotInCity;
    else
        return LocateAddressV2(PlainHouseNumber(house), match.first);
    return std::nullopt;
}

std::string GeocodeAddressString(std::string_view text) {
    if (text.find('/') == text.npos) return std::to_string(kNoSwitches);
    const Request request = ParseRequest(text);
    const auto map = std::ranges::find_if(
        gVectorMapList, [&](const MapListEntry& entry) { return EqualsNoCase(FileNamePart(entry.path), request.map); });
    if (request.street.empty() || map == gVectorMapList.end()) return std::to_string(kNoStreetOrMap);
    return map->version3 ? AnswerOnVersion3(request, *map) : AnswerOnVersion2(request, *map);
}

std::string PositionWithRadius(GeoPoint point, double miles) {
    const auto packed = [](int64_t lat, int64_t lon) {
        return Format("%.2lf,%.2lf", LatitudeToDms(std::clamp<int64_t>(lat, -kPoleLatitude, kPoleLatitude)),
                      LongitudeToDms(WrapLongitude(lon)));
    };
    const int64_t lat = point.lat, lon = point.lon;
    if (miles <= 0) return packed(lat, lon);
    const int32_t up = TruncateInt(miles * kMetresPerMile * kUnitsPerMetre);
    const int32_t across = TruncateInt(miles * kMetresPerMile / (std::cos(lat * kRadiansPerUnit) * kMetresPerUnit));
    return packed(lat, lon) + ',' + packed(lat - up, lon - across) + ',' + packed(lat + up, lon + across);
}
