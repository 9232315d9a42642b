// Writes ".index", ".streets", ".names" and ".links" of a version-3 map.
#include <stdexcept>
#include <utility>

#include "mapengine/name_order.h"
#include "mapengine/version3/map_files3.h"
#include "samples/mapwriter/street_pieces.h"

namespace {

void WriteIndexRecord(ByteWriter& index, const StreetPiece& piece, size_t offset) {
    if (offset >= 1 << 29) throw std::runtime_error("too many streets for one map");
    index.U16(piece.latCell).U16(piece.lonCell).U8(piece.style).U32(offset | uint64_t(piece.style >> 8) << 29);
    index.U32(piece.cities[0]).U32(piece.cities[1]).U32(piece.postalCodes[0]).U32(piece.postalCodes[1]);
}

void WriteHouseNumbers(ByteWriter& file, HouseRange range) {
    const Numbering numbering = range.first == range.last           ? kSingleNumber
                                : range.first % 2 != range.last % 2 ? kEveryNumber
                                : range.first % 2 == 0              ? kEvenNumbers
                                                                    : kOddNumbers;
    file.Unsigned(range.first | uint64_t{range.last} << 20, 5).U8(numbering << 6);
}

void WritePart(ByteWriter& file, const StreetPiece& piece) {
    const std::vector<GeoPoint>& points = piece.points;
    const auto isLongStep = [](GeoPoint a, GeoPoint b) {
        return !std::in_range<int8_t>(b.lat - a.lat) || !std::in_range<int8_t>(b.lon - a.lon);
    };
    const bool shortForm = std::ranges::adjacent_find(points, isLongStep) == points.end();
    uint8_t flags = (points.size() - 2) | (shortForm ? kPartShortForm : 0);
    for (int side : {0, 1}) flags |= piece.houses[side].first != 0 ? kPartHasNumbers[side] : 0;
    file.U8(flags);
    for (size_t i = 1; i < points.size(); ++i) {
        if (shortForm) {
            file.U8(points[i].lat - points[i - 1].lat).U8(points[i].lon - points[i - 1].lon);
        } else {
            file.U16(points[i].lat).U16(points[i].lon);
        }
    }
    for (HouseRange range : piece.houses) {
        if (range.first != 0) WriteHouseNumbers(file, range);
    }
}

// How many pieces from the first on make one polyline.
size_t CountParts(std::span<const StreetPiece> pieces) {
    size_t count = 1;
    while (count < std::min(pieces.size(), kMaxPartsInPolyline) && pieces[count].Street() == pieces[0].Street() &&
           pieces[count].points.front() == pieces[count - 1].points.back()) {
        ++count;
    }
    return count;
}

}  // namespace

void WriteStreetsVersion3(const StreetPieces& streets, const std::string& basePath) {
    ByteWriter index, polylines, names, links;
    WriteBounds(index.CString(kMap3Magic), streets.box);
    const std::map<std::string, uint32_t> nameOffsets = WriteNames(names.U8(0), streets, CompareNamesNoCase);
    std::multimap<uint32_t, uint32_t> polylinesByName;

    const std::span<const StreetPiece> pieces = streets.pieces;
    for (size_t at = 0, count = 0; at < pieces.size(); at += count) {
        const StreetPiece& first = pieces[at];
        if (at == 0 || first.Chunk() != pieces[at - 1].Chunk()) WriteIndexRecord(index, first, polylines.Size());
        const uint32_t nameOffset = nameOffsets.at(first.name);
        if (nameOffset != 0) polylinesByName.emplace(nameOffset, polylines.Size());
        count = CountParts(pieces.subspan(at));
        polylines.U24(nameOffset).U8((count - 1) | first.kind << 6).U16(first.points[0].lat).U16(first.points[0].lon);
        for (const StreetPiece& piece : pieces.subspan(at, count)) WritePart(polylines, piece);
    }

    // The closing record has another style than the last, so that no reader takes the two for one run.
    const StreetPiece last = pieces.empty() ? StreetPiece{} : pieces.back();
    WriteIndexRecord(index, {.latCell = last.latCell, .lonCell = last.lonCell, .style = last.style ^ 1, .name = ""},
                     polylines.Size());
    for (const auto& [nameOffset, offset] : polylinesByName) links.U32(offset).U24(nameOffset);

    SaveMapFile(basePath + ".streets", polylines);
    SaveMapFile(basePath + ".names", names);
    SaveMapFile(basePath + ".links", links);
    SaveMapFile(basePath + ".index", index);
}
