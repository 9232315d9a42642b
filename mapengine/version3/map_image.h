// A whole version-3 map, streets and areas, brought into memory to describe positions as one text.
#pragma once

#include <optional>
#include <string>

#include "mapengine/draw/polygon_layer.h"

// The bytes themselves lie in the memory of OpenMapFile, so there is nothing to free.
struct MapImage {
    std::string basePath;
    std::string legendPath;
};

// None unless every file of the map and its legend can be read.
std::optional<MapImage> LoadMapImage(const std::string& basePath, const std::string& legendPath);

std::string ImageCityName(const MapImage& image, int32_t cityCode);
std::optional<AreaPolygon> ImageAreaAtPoint(const MapImage& image, int32_t lat, int32_t lon);

// The position is given as DDMMSS.ss. Five fields with the byte 0xFF between them: area, house number, street, cities
// (two are joined by ';') and map. Empty when there is neither an area nor a street within `radius` metres.
std::string DescribeImageLocation(const MapImage& image, double latDms, double lonDms, double radius, bool namedOnly);
