// Writes ".idx", ".cst", ".ccr", ".nam" and ".lnk" of a version-2 map.
#include "base/files.h"
#include "mapengine/city_codes.h"
#include "mapengine/name_order.h"
#include "mapengine/version2/map_files2.h"
#include "samples/mapwriter/street_pieces.h"

namespace {

// Behind every cell of the earth.
constexpr int kEndLatCell = 540;
constexpr int kEndLonCell = 2160;

bool HasHouses(const StreetPiece& piece) {
    return piece.houses[0].first != 0 || piece.houses[1].first != 0;
}

// Offsets count from 1. Returns the box around them.
MapBounds WritePoints(ByteWriter& file, const StreetPiece& piece) {
    const std::vector<double> shares = SharesOfLength(piece.points, piece.latCell * kMapCellSize);
    MapBounds box = kNoMapBounds;
    for (size_t i = 0; i < piece.points.size(); ++i) {
        const GeoPoint offset{piece.points[i].lat + 1, piece.points[i].lon + 1};
        box.Widen(offset);
        file.U16(offset.lat).U16(offset.lon);
        if (HasHouses(piece)) file.U32(HouseAt(piece.houses[0], shares[i])).U32(HouseAt(piece.houses[1], shares[i]));
    }
    return box;
}

}  // namespace

void WriteStreetsVersion2(const StreetPieces& streets, const std::string& basePath) {
    ByteWriter index, segments, points, names, links;
    WriteBounds(index.CString(kMap2Magic).U8(0), streets.box);
    const std::map<std::string, uint32_t> keys = WriteNames(names.Zeros(kMapHeaderSize), streets, CompareUpperCase);
    const int stateCode = FindStateCode(FileNamePart(basePath));
    std::multimap<uint32_t, uint32_t> segmentsByKey;

    for (const StreetPiece* previous = nullptr; const StreetPiece& piece : streets.pieces) {
        if (!previous || piece.latCell != previous->latCell || piece.lonCell != previous->lonCell) {
            index.U32(segments.Size()).U16(piece.latCell).U16(piece.lonCell);
        }
        previous = &piece;
        const uint32_t key = keys.at(piece.name);
        if (key != 0) segmentsByKey.emplace(key, segments.Size());
        segments.U32(key | piece.style >> 8 << 26 | piece.kind << 29 | uint32_t{!HasHouses(piece)} << 31);
        segments.U32(points.Size()).U32(piece.cities[piece.cities[0] == 0]).U16(piece.points.size());
        const MapBounds box = WritePoints(points, piece);
        segments.U8(box.north >> 8)
            .U8(box.south >> 8)
            .U8(box.east >> 8)
            .U8(box.west >> 8)
            .U8(stateCode)
            .U8(piece.style);
    }
    index.U32(segments.Size()).U16(kEndLatCell).U16(kEndLonCell);
    links.Zeros(kMapHeaderSize);
    for (const auto& [key, offset] : segmentsByKey) links.U32(key).U32(offset);

    SaveMapFile(basePath + ".cst", segments);
    SaveMapFile(basePath + ".ccr", points);
    SaveMapFile(basePath + ".nam", names);
    SaveMapFile(basePath + ".lnk", links);
    SaveMapFile(basePath + ".idx", index);
}
