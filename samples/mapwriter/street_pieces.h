// What the writers of both map versions start from: the blocks of a town, cut to fit cells and parts.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/byte_writer.h"
#include "mapengine/address_record.h"
#include "samples/mapwriter/town.h"

// At most 32 segments of one block inside one cell.
struct StreetPiece {
    int latCell = 0;
    int lonCell = 0;
    int style = 0;
    std::array<uint32_t, 2> cities{};
    std::array<uint32_t, 2> postalCodes{};
    std::string name;
    StreetKind kind = kStreetPlain;
    std::vector<GeoPoint> points{};  // from the south-west corner of the cell
    std::array<HouseRange, 2> houses{};

    // What the pieces of one index record share.
    auto Chunk() const { return std::tie(latCell, lonCell, style, cities, postalCodes); }
    auto Street() const { return std::tuple_cat(Chunk(), std::tie(name, kind)); }
};

struct StreetPieces {
    std::vector<StreetPiece> pieces;  // sorted by Street()
    std::vector<std::string> cities;  // the code of a city is its place here plus 1
    MapBounds box = kNoMapBounds;
};
StreetPieces CutIntoPieces(const Town& town);

// The share of the way from the first point to the last at which each point lies.
std::vector<double> SharesOfLength(const std::vector<GeoPoint>& points, int32_t lat);

// The house number at a share of the way, on the parity of its side.
uint32_t HouseAt(HouseRange range, double share);

// Appends the names of the pieces in the given order and returns their offsets; that of the empty name is 0.
std::map<std::string, uint32_t> WriteNames(ByteWriter& file, const StreetPieces& streets,
                                           int (*compare)(std::string_view, std::string_view));
void WriteBounds(ByteWriter& file, const MapBounds& box);
void SaveMapFile(const std::string& path, const ByteWriter& content);

void WriteStreetsVersion2(const StreetPieces& streets, const std::string& basePath);
void WriteStreetsVersion3(const StreetPieces& streets, const std::string& basePath);
