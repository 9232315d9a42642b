// Describes a position by the area, the street and the cities of one map.
#include "mapengine/version3/map_image.h"

#include "base/files.h"
#include "base/geo/angles.h"
#include "mapengine/legend.h"
#include "mapengine/version3/map_files3.h"
#include "mapengine/version3/reverse_lookup.h"

std::optional<MapImage> LoadMapImage(const std::string& basePath, const std::string& legendPath) {
    if (!MapIndex(OpenMapFile(basePath + ".index")).Valid() || !OpenCityFile(basePath) || !Legend(legendPath).Valid())
        return std::nullopt;
    for (const char* extension : {".streets", ".names", ".bnd", ".ply", ".pnm"}) {
        if (!OpenMapFile(basePath + extension)) return std::nullopt;
    }
    return MapImage{basePath, legendPath};
}

std::string ImageCityName(const MapImage& image, int32_t cityCode) {
    return cityCode > 0 ? LookupCityName(image.basePath, cityCode) : "";
}

std::optional<AreaPolygon> ImageAreaAtPoint(const MapImage& image, int32_t lat, int32_t lon) {
    return FindAreaPolygonAtPoint(image.basePath, lat, lon, image.legendPath);
}

std::string DescribeImageLocation(const MapImage& image, double latDms, double lonDms, double radius, bool namedOnly) {
    constexpr char kSeparator = '\xFF';
    const int32_t lat = DmsToLatitude(latDms), lon = DmsToLongitude(lonDms);
    const std::optional<AreaPolygon> area = ImageAreaAtPoint(image, lat, lon);
    const auto found = FindAddressAtPoint(image.basePath, lat, lon, radius, image.legendPath, namedOnly);
    if (!area && !found) return "";

    const StreetAddressRecord address = found.value_or(StreetAddressRecord{});
    const std::string house =
        address.houseNumber == 0 ? "" : address.prefix + std::to_string(address.houseNumber) + address.suffix;
    std::string cities = address.city.empty() ? address.secondCity : address.city;
    if (!address.secondCity.empty() && address.secondCity != cities) cities += ';' + address.secondCity;
    return (area ? area->name : "") + kSeparator + house + kSeparator + address.street + kSeparator + cities +
           kSeparator + FileNamePart(image.basePath);
}
