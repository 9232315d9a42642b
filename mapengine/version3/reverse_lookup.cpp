// The search for the street nearest to a point, and the house number there.
#include "mapengine/version3/reverse_lookup.h"

#include <cmath>

#include "mapengine/city_codes.h"
#include "mapengine/legend.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/streets/street_grid.h"
#include "mapengine/version3/map_files3.h"

namespace {

// Of two streets that are equally near within this, the one found first stays, unless only the other has a name.
constexpr double kTieMetres = 1;

// A wide search looks this far into the map first, and then ever farther: most points have a street nearby.
constexpr double kFirstRadius = 100;
constexpr double kRadiusGrowth = 2;

struct Nearest {
    double metres = 0;
    bool found = false;
    StreetPart part{};
    MapIndexRecord chunk{};
    size_t segment = 0;
    SegmentDistance foot{};
};

// The way from a point to the nearest point of a box, in metres.
struct Gap {
    double northSouth, eastWest;

    double Metres() const { return std::sqrt(northSouth * northSouth + eastWest * eastWest); }
};

Gap GapToBox(GeoPoint point, const MapBounds& box, double lonFactor) {
    const double lat = std::max({0.0, double(box.south) - point.lat, double(point.lat) - box.north});
    const double lon = BoxesOverlap(box, {box.north, box.south, point.lon, point.lon})
                           ? 0
                           : std::min(std::abs(LongitudeDifference(point.lon, box.west)),
                                      std::abs(LongitudeDifference(point.lon, box.east)));
    return {lat * kMetresPerUnit, lon * lonFactor * kMetresPerUnit};
}

// Holds all of the map that lies within the radius. From far outside, that is much less than the circle's box holds.
MapBounds BoxOfReach(GeoPoint point, double radius, Gap toMap) {
    const auto boxBeyond = [&](double gap) { return BoxAround(point, std::sqrt(radius * radius - gap * gap)); };
    const MapBounds rows = boxBeyond(toMap.eastWest), columns = boxBeyond(toMap.northSouth);
    return {rows.north, rows.south, columns.east, columns.west};
}

void SearchStreetPart(GeoPoint point, const StreetPart& part, const MapIndexRecord& chunk, MapBounds& box,
                      Nearest& best) {
    const std::span<const GeoPoint> points = part.Points();
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        if (!BoxesOverlap(BoxOfSegment(points[i], points[i + 1]), box)) continue;
        const SegmentDistance foot = DistanceToSegment(point, points[i], points[i + 1]);
        const bool winsTies = part.nameOffset != 0 && best.part.nameOffset == 0;
        const double margin = !best.found ? 0 : winsTies ? kTieMetres : -kTieMetres;
        if (foot.metres > best.metres + margin) continue;
        best = {foot.metres, true, part, chunk, i, foot};
        box = BoxAround(point, best.metres + kTieMetres);
    }
}

struct StreetParts {
    using Piece = StreetPartReader;  // stands before the part

    StreetParts(const MapFile& indexFile, const MapFile& streetFile) : index(indexFile), streets(streetFile) {}
    size_t ChunkCount() const { return index.ChunkCount(); }
    MapIndexRecord Chunk(size_t number) const { return index.Record(number); }
    template <class Visit>
    void ForEachPiece(size_t chunk, Visit visit) const {
        StreetPart part;
        StreetPartReader reader(streets.Bytes(), index.Record(chunk));
        for (StreetPartReader before = reader; reader.Next(part); before = reader) visit(part.box, before);
    }

    const MapIndex index;
    const MapFile streets;
};

Nearest SearchWithin(StreetGrid<StreetParts>& grid, const MapIndex& index, const Legend& legend, GeoPoint point,
                     double radius, bool namedOnly) {
    Nearest best{radius};
    const double lonFactor = std::cos(point.lat * kRadiansPerUnit);
    MapBounds box = BoxOfReach(point, radius, GapToBox(point, index.Box(), lonFactor));
    StreetPart part;
    for (const auto* entry : grid.PiecesIn(box)) {
        if (!BoxesOverlap(entry->box, box)) continue;
        if (GapToBox(point, entry->box, lonFactor).Metres() > best.metres + kTieMetres) continue;
        const MapIndexRecord chunk = index.Record(entry->chunk);
        const StreetStyleRecord style = legend.Style(chunk.style);
        if (style.visibility == kNeverVisible || (namedOnly && style.streetClass == kRailwayClass)) continue;
        StreetPartReader(entry->piece).Next(part);
        if (!namedOnly || part.nameOffset != 0) SearchStreetPart(point, part, chunk, box, best);
    }
    best.found = best.found && best.metres < radius;
    return best;
}

// How far along the whole part the foot point lies, 0 to 1.
double FractionOfPart(const Nearest& best, double lonFactor) {
    const std::span<const GeoPoint> points = best.part.Points();
    if (best.part.box.north == best.part.box.south && best.part.box.east == best.part.box.west) return 0;
    double length = 0, before = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const double piece =
            FlatDistance(points[i].lat, points[i].lon, points[i + 1].lat, points[i + 1].lon, lonFactor);
        if (i == best.segment) before = length + best.foot.fraction * piece;
        length += piece;
    }
    return before / length;
}

uint32_t InterpolateNumber(const HouseNumberBlock& block, double fraction) {
    const double step = (double(block.second) - block.first) * fraction;
    if (block.numbering == kSingleNumber) return block.first;
    const int offset = block.numbering == kEveryNumber ? NearestInt(step) : 2 * NearestInt(step / 2);
    return std::max<int64_t>(int64_t{block.first} + offset, 0);
}

StreetAddressRecord Describe(const std::string& basePath, GeoPoint point, const Nearest& best) {
    StreetAddressRecord address;
    if (const std::optional<HouseNumberBlock>& block = best.part.sides[best.foot.side]) {
        address.houseNumber = InterpolateNumber(*block, FractionOfPart(best, std::cos(point.lat * kRadiansPerUnit)));
        address.prefix = block->prefix;
        address.suffix = block->suffix;
    }
    address.street = StreetNameAt(OpenMapFile(basePath + ".names").Bytes(), best.part.nameOffset);
    const MapFile cities = OpenCityFile(basePath);
    address.city = FindCityName(cities.Bytes(), best.chunk.cities[0]);
    address.secondCity = FindCityName(cities.Bytes(), best.chunk.cities[1]);
    address.postalCode = FormatPostalCode(best.chunk.postalCodes[best.chunk.postalCodes[0] == 0]);
    address.segmentStart = best.part.Points()[best.segment];
    address.segmentEnd = best.part.Points()[best.segment + 1];
    address.styleHigh = best.chunk.style / 256;
    address.styleLow = best.chunk.style % 256;
    address.streetKind = best.part.kind;
    address.distance = best.metres;
    return address;
}

}  // namespace

std::optional<StreetAddressRecord> FindAddressAtPoint(const std::string& basePath, int32_t lat, int32_t lon,
                                                      double radius, const std::string& legendPath, bool namedOnly) {
    const GeoPoint point{lat, lon};
    const MapIndex index(OpenMapFile(basePath + ".index"));
    if (!(radius > 0) || !index.Valid() || !BoxesOverlap(index.Box(), BoxAround(point, radius))) return std::nullopt;
    const MapFile streets = OpenMapFile(basePath + ".streets");
    if (!streets) return std::nullopt;
    StreetGrid<StreetParts>& grid = StreetGrid<StreetParts>::Of(index.File(), streets);
    const Legend legend(legendPath);
    const double outside = GapToBox(point, index.Box(), std::cos(lat * kRadiansPerUnit)).Metres();
    if (outside >= radius) return std::nullopt;
    for (double depth = kFirstRadius;; depth *= kRadiusGrowth) {
        const double reach = outside + depth;
        const Nearest best = SearchWithin(grid, index, legend, point, std::min(reach, radius), namedOnly);
        if (best.found) return Describe(basePath, point, best);
        if (reach >= radius) return std::nullopt;
    }
}
