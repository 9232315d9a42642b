// Searches a version-2 map for the street at a point, a house number and a crossing.
#include "mapengine/version2/lookup.h"

#include <cmath>

#include "mapengine/streets/geometry.h"
#include "mapengine/streets/street_grid.h"
#include "mapengine/version2/cities.h"

namespace {

uint32_t InterpolateNumber(uint32_t first, uint32_t second, double fraction) {
    if (first == 0 || second == 0) return 0;
    const auto number = uint32_t(std::lerp(first, second, fraction));
    return first % 2 == second % 2 && number % 2 != first % 2 ? number + 1 : number;
}

bool RangeHolds(uint32_t first, uint32_t second, uint32_t number) {
    if (first == 0 || second == 0 || (first % 2 == second % 2 && number % 2 != first % 2)) return false;
    return number >= std::min(first, second) && number <= std::max(first, second);
}

struct StreetLine {
    MapBounds box;
    std::vector<SegmentPoint> points{};
};

// The segments of a street that pass its filter of state and city.
std::vector<StreetLine> ReadStreetLines(const MergedNameEntry& street) {
    const SegmentFiles files(street.basePath);
    std::vector<StreetLine> lines;
    if (files.index.Multiplier() != 1) return lines;
    for (const auto& [offset, segment] : ReadStreetSegments(street.basePath, street.streetKey)) {
        const bool inCity = segment.stateCode == street.stateCode && segment.cityCode == uint32_t(street.cityCode);
        const std::optional<MapCell> cell = files.index.CellOfSegment(offset);
        if (!cell || (street.cityCode >= 0 && !inCity)) continue;
        lines.push_back({segment.Box(*cell)});
        ReadSegmentPoints(files.points.Bytes(), segment, *cell, 1, lines.back().points);
    }
    return lines;
}

GeoPoint Between(GeoPoint from, GeoPoint to, double fraction) {
    return {NearestInt(std::lerp(from.lat, to.lat, fraction)), NearestInt(std::lerp(from.lon, to.lon, fraction))};
}

// Twice the signed area of the triangle: 0 when the point lies on the line through the other two.
double Turn(GeoPoint from, GeoPoint to, GeoPoint point) {
    return double(to.lon - from.lon) * (point.lat - from.lat) - double(to.lat - from.lat) * (point.lon - from.lon);
}

std::optional<GeoPoint> CrossingOfPieces(GeoPoint a, GeoPoint b, GeoPoint c, GeoPoint d) {
    if (!BoxesOverlap(BoxOfSegment(a, b), BoxOfSegment(c, d))) return std::nullopt;
    const double sideOfA = Turn(c, d, a), sideOfB = Turn(c, d, b);
    if (sideOfA * sideOfB > 0 || Turn(a, b, c) * Turn(a, b, d) > 0) return std::nullopt;
    if (sideOfA != sideOfB) return Between(a, b, sideOfA / (sideOfA - sideOfB));

    // On one line they meet where their overlap begins.
    const auto before = [](GeoPoint p, GeoPoint q) { return std::pair(p.lat, p.lon) < std::pair(q.lat, q.lon); };
    return std::max(std::min(a, b, before), std::min(c, d, before), before);
}

std::optional<GeoPoint> CrossingOfLines(const std::vector<SegmentPoint>& one, const std::vector<SegmentPoint>& other) {
    for (size_t i = 1; i < one.size(); ++i) {
        for (size_t k = 1; k < other.size(); ++k) {
            const auto crossing =
                CrossingOfPieces(one[i - 1].position, one[i].position, other[k - 1].position, other[k].position);
            if (crossing) return crossing;
        }
    }
    return std::nullopt;
}

struct CellSegments {
    using Piece = MapSegment;

    CellSegments(const MapFile& indexFile, const MapFile& segmentFile) : index(indexFile), segments(segmentFile) {}
    size_t ChunkCount() const { return index.RecordCount(); }
    MapCell Chunk(size_t number) const { return index.Record(number); }
    template <class Visit>
    void ForEachPiece(size_t number, Visit visit) const {
        const MapCell cell = index.Record(number);
        for (size_t offset = cell.offset; offset < cell.end; offset += kMapSegmentSize) {
            const std::optional<MapSegment> segment = ReadMapSegment(segments.Bytes(), offset);
            if (!segment) return;
            visit(segment->Box(cell), *segment);
        }
    }

    const MapCellIndex index;
    const MapFile segments;
};

struct Nearest {
    StreetAddressRecord address;  // with its house number, its piece of the street and its distance
    std::optional<MapSegment> segment{};
};

Nearest SearchWithin(const SegmentFiles& files, GeoPoint point, double radius) {
    Nearest best;
    best.address.distance = radius;
    MapBounds box = BoxAround(point, radius);
    std::vector<SegmentPoint> points;
    for (const auto* entry : StreetGrid<CellSegments>::Of(files.index.File(), files.segments).PiecesIn(box)) {
        if (!BoxesOverlap(entry->box, box)) continue;
        ReadSegmentPoints(files.points.Bytes(), entry->piece, files.index.Record(entry->chunk), 1, points);
        for (size_t i = 1; i < points.size(); ++i) {
            const SegmentPoint &from = points[i - 1], &to = points[i];
            if (!BoxesOverlap(BoxOfSegment(from.position, to.position), box)) continue;
            const SegmentDistance foot = DistanceToSegment(point, from.position, to.position);
            if (foot.metres >= best.address.distance) continue;
            best.segment = entry->piece;
            best.address.houseNumber = InterpolateNumber(from.numbers[foot.side], to.numbers[foot.side], foot.fraction);
            best.address.segmentStart = from.position;
            best.address.segmentEnd = to.position;
            best.address.distance = foot.metres;
            box = BoxAround(point, foot.metres);
        }
    }
    return best;
}

}  // namespace

std::optional<StreetAddressRecord> FindAddressAtPointV2(const std::string& basePath, int32_t lat, int32_t lon,
                                                        double radius) {
    constexpr double kFirstRadius = 100;
    const SegmentFiles files(basePath);
    if (files.index.Multiplier() != 1 || !files.Valid() ||
        !BoxesOverlap(files.index.Box(), BoxAround({lat, lon}, radius)))
        return std::nullopt;
    Nearest nearest;
    for (double reach = kFirstRadius; !nearest.segment; reach *= 2) {
        nearest = SearchWithin(files, {lat, lon}, std::min(reach, radius));
        if (!nearest.segment && !(reach < radius)) return std::nullopt;
    }
    StreetAddressRecord& address = nearest.address;
    const MapSegment& segment = *nearest.segment;
    address.street = StreetNameAt(OpenMapFile(basePath + ".nam").Bytes(), segment.streetKey);
    address.city = LookupCityNameV2(basePath, segment.stateCode, segment.cityCode);
    address.styleHigh = segment.style / 256;
    address.styleLow = segment.style % 256;
    address.streetKind = segment.kind;
    address.stateCode = segment.stateCode;
    return address;
}

std::optional<GeoPoint> LocateAddressV2(uint32_t houseNumber, const MergedNameEntry& street) {
    for (const auto& [box, points] : ReadStreetLines(street)) {
        if (houseNumber == 0 && !points.empty()) return points.front().position;
        for (size_t i = 1; i < points.size(); ++i) {
            for (int side : {kLeftSide, kRightSide}) {
                const uint32_t first = points[i - 1].numbers[side], second = points[i].numbers[side];
                if (!RangeHolds(first, second, houseNumber)) continue;
                const GeoPoint from = points[i - 1].position, to = points[i].position;
                const double fraction =
                    houseNumber == first ? 0 : (double(houseNumber) - first) / (double(second) - first);
                return BesideStreet(Between(from, to, fraction), from, to, side);
            }
        }
    }
    return std::nullopt;
}

std::optional<GeoPoint> LocateIntersectionV2(const MergedNameEntry& street, const MergedNameEntry& crossStreet) {
    const std::vector<StreetLine> crossLines = ReadStreetLines(crossStreet);
    for (const StreetLine& line : ReadStreetLines(street)) {
        for (const StreetLine& crossLine : crossLines) {
            if (!BoxesOverlap(line.box, crossLine.box)) continue;
            if (const auto crossing = CrossingOfLines(line.points, crossLine.points)) return crossing;
        }
    }
    return std::nullopt;
}

bool StreetInCitiesV2(const MergedNameEntry& street, std::span<const uint32_t> cityCodes) {
    return std::ranges::any_of(ReadStreetSegments(street.basePath, street.streetKey), [&](const LinkedSegment& linked) {
        return std::ranges::count(cityCodes, linked.segment.cityCode) > 0;
    });
}
