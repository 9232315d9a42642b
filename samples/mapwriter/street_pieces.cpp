// Cuts the blocks of a town at cell borders and into parts of limited length.
#include "samples/mapwriter/street_pieces.h"

#include <cmath>
#include <stdexcept>

#include "mapengine/version3/lookup.h"
#include "platform/file.h"
#include "samples/mapwriter/map_style.h"

namespace {

constexpr uint32_t kMaxHouseNumber = (1 << 20) - 1;

// Labels must fit their block, and a name with a digit becomes a route shield unless it ends in "St" or "Ave".
std::string ShortName(std::string name) {
    static const std::pair<std::string, std::string> kEndings[] = {
        {" Street", " St"}, {" Avenue", " Ave"}, {" Road", " Rd"}, {" Boulevard", " Blvd"}, {" Drive", " Dr"}};
    static const std::string kDirections[] = {"North ", "South ", "East ", "West "};
    for (const auto& [word, shortWord] : kEndings) {
        if (name.ends_with(word)) name.replace(name.size() - word.size(), word.size(), shortWord);
    }
    for (const std::string& word : kDirections) {
        if (name.starts_with(word) && std::ranges::count(name, ' ') > 1) name.erase(1, word.size() - 2);
    }
    return name.substr(0, kMaxStreetNameLength);
}

uint32_t CityCode(std::vector<std::string>& cities, const std::string& name) {
    if (name.empty()) return 0;
    if (std::ranges::count(cities, name) == 0) cities.push_back(name);
    return std::ranges::find(cities, name) - cities.begin() + 1;
}

// Adds a point wherever the line crosses a cell border of one axis.
std::vector<GeoPoint> WithBorderPoints(const std::vector<GeoPoint>& points, int32_t GeoPoint::*axis,
                                       int32_t GeoPoint::*other) {
    std::vector<GeoPoint> result{points.front()};
    for (const GeoPoint& to : points) {
        const GeoPoint from = result.back();
        const int step = to.*axis > from.*axis ? kMapCellSize : -kMapCellSize;
        int32_t border = (step > 0 ? MapCellOf(from.*axis) + 1 : MapCellOf(from.*axis - 1)) * kMapCellSize;
        for (; step > 0 ? border < to.*axis : border > to.*axis; border += step) {
            GeoPoint& cut = result.emplace_back();
            cut.*axis = border;
            cut.*other =
                NearestInt(std::lerp(from.*other, to.*other, double(border - from.*axis) / (to.*axis - from.*axis)));
        }
        if (to != from) result.push_back(to);
    }
    return result;
}

void AddPieces(StreetPiece piece, const TownBlock& block, const std::array<HouseRange, 2>& houses,
               std::vector<StreetPiece>& pieces) {
    const std::vector<GeoPoint> points = WithBorderPoints(
        WithBorderPoints(block.points, &GeoPoint::lat, &GeoPoint::lon), &GeoPoint::lon, &GeoPoint::lat);
    const std::vector<double> shares = SharesOfLength(points, points.front().lat);
    const auto cellOfSegment = [&](size_t i) {
        return std::pair(MapCellOf(std::min(points[i].lat, points[i + 1].lat)),
                         MapCellOf(std::min(points[i].lon, points[i + 1].lon)));
    };
    for (size_t first = 0, last = 0; first + 1 < points.size(); first = last) {
        while (last + 1 < points.size() && last - first < kMaxSegmentsInPart &&
               cellOfSegment(last) == cellOfSegment(first))
            ++last;
        std::tie(piece.latCell, piece.lonCell) = cellOfSegment(first);
        piece.points.clear();
        for (size_t i = first; i <= last; ++i) {
            piece.points.push_back(
                {points[i].lat - piece.latCell * kMapCellSize, points[i].lon - piece.lonCell * kMapCellSize});
        }
        for (int side : {0, 1})
            piece.houses[side] = {HouseAt(houses[side], shares[first]), HouseAt(houses[side], shares[last])};
        pieces.push_back(piece);
    }
}

void AddBlock(const TownBlock& block, StreetPieces& streets) {
    StreetPiece piece;
    for (int side : {0, 1}) {
        piece.cities[side] = CityCode(streets.cities, block.cities[side]);
        piece.postalCodes[side] = ParsePostalCode(block.postalCodes[side]);
        if (std::max(block.houses[side].first, block.houses[side].last) > kMaxHouseNumber) {
            throw std::runtime_error("a house number of " + block.name + " is too great");
        }
    }
    piece.kind = block.oneWay > 0 ? kStreetOneWay : block.oneWay < 0 ? kStreetOneWayReversed : kStreetPlain;
    piece.name = ShortName(block.name.empty() ? block.route : block.name);
    piece.style = StreetStyle(block.roadClass, block.name.empty() && !block.route.empty());
    AddPieces(piece, block, block.houses, streets.pieces);
    if (block.name.empty() || block.route.empty()) return;

    // A street has one name, so a second copy carries the route number. It comes later, and addresses take the first.
    piece.name = ShortName(block.route);
    piece.style = StreetStyle(block.roadClass, true);
    piece.kind = kStreetPlain;
    AddPieces(piece, block, {}, streets.pieces);
}

}  // namespace

StreetPieces CutIntoPieces(const Town& town) {
    StreetPieces streets;
    for (const TownBlock& block : town.blocks) {
        for (GeoPoint point : block.points) streets.box.Widen(point);
    }
    if (streets.box.east - streets.box.west > kHalfTurn)
        throw std::runtime_error("a map cannot lie across longitude 0: make two");
    for (const TownBlock& block : town.blocks) AddBlock(block, streets);
    std::ranges::stable_sort(streets.pieces, {}, &StreetPiece::Street);
    return streets;
}

std::vector<double> SharesOfLength(const std::vector<GeoPoint>& points, int32_t lat) {
    const double lonFactor = std::cos(lat * kRadiansPerUnit);
    std::vector<double> shares{0};
    for (size_t i = 1; i < points.size(); ++i) {
        shares.push_back(shares.back() + std::hypot(points[i].lat - points[i - 1].lat,
                                                    (points[i].lon - points[i - 1].lon) * lonFactor));
    }
    const double length = std::max(shares.back(), 1e-9);
    for (double& share : shares) share /= length;
    return shares;
}

uint32_t HouseAt(HouseRange range, double share) {
    const int step = range.first % 2 == range.last % 2 ? 2 : 1;
    return range.first + step * NearestInt((double(range.last) - range.first) * share / step);
}

std::map<std::string, uint32_t> WriteNames(ByteWriter& file, const StreetPieces& streets,
                                           int (*compare)(std::string_view, std::string_view)) {
    std::map<std::string, uint32_t> offsets{{"", 0}};
    std::vector<std::string> names;
    for (const StreetPiece& piece : streets.pieces) {
        if (offsets.emplace(piece.name, 0).second) names.push_back(piece.name);
    }
    std::ranges::stable_sort(names, [&](const std::string& a, const std::string& b) { return compare(a, b) < 0; });
    for (size_t i = 0; i < names.size(); ++i) {
        const bool again = i > 0 && compare(names[i - 1], names[i]) == 0;
        offsets[names[i]] = again ? offsets[names[i - 1]] : file.Size();
        if (!again) file.CString(names[i]);
    }
    if (file.Size() >= 1 << 24) throw std::runtime_error("too many names for one map");
    return offsets;
}

void WriteBounds(ByteWriter& file, const MapBounds& box) {
    file.U32(box.north).U32(box.south).U32(box.east).U32(box.west);
}

void SaveMapFile(const std::string& path, const ByteWriter& content) {
    if (!ReplaceFile(path, AsText(content.bytes))) throw std::runtime_error("cannot write " + path);
}
