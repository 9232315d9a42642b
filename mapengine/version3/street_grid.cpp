// The grid of street parts that makes the search for the nearest street quick.
#include "mapengine/version3/street_grid.h"

#include <climits>

#include "mapengine/streets/geometry.h"

namespace {

constexpr int kSquaresAcross = 64;  // a square is about 290 m high
constexpr size_t kMaxReadings = 4;

template <typename Visit>
void ForEachSquare(const MapBounds& cell, const MapBounds& box, Visit visit) {
    const auto square = [](int64_t offset) {
        return int(std::clamp<int64_t>(offset * kSquaresAcross / kMapCellSize, 0, kSquaresAcross - 1));
    };
    const bool wraps = box.west > box.east;
    const int west = wraps ? 0 : square(int64_t{box.west} - cell.west);
    const int east = wraps ? kSquaresAcross - 1 : square(int64_t{box.east} - cell.west);
    const int north = square(int64_t{box.north} - cell.south);
    for (int row = square(int64_t{box.south} - cell.south); row <= north; ++row) {
        for (int column = west; column <= east; ++column) visit(row * kSquaresAcross + column);
    }
}

// A part that lies in more squares than this is listed once, in a square of its own that every search looks at.
// So a damaged file, whose parts run all over the cell, cannot make the grid huge.
constexpr size_t kMaxSquaresOfPart = 64;
constexpr int kSquareOfLongParts = kSquaresAcross * kSquaresAcross;

}  // namespace

StreetGrid& StreetGrid::Of(const std::string& basePath, const MapIndex& index, const MapFile& streets) {
    static std::map<std::string, StreetGrid> grids;
    StreetGrid& grid = grids.try_emplace(basePath, index, streets).first->second;
    if (grid.index_.File() != index.File() || grid.streets_ != streets) grid = StreetGrid(index, streets);
    return grid;
}

StreetGrid::StreetGrid(const MapIndex& index, const MapFile& streets) : index_(index), streets_(streets) {
    // Chunks of a damaged index can overlap: the file is not read over and over for them.
    const size_t size = streets.Bytes().size();
    size_t bytes = 0;
    for (size_t number = 0; number < index.ChunkCount() && bytes <= kMaxReadings * size; ++number) {
        const MapIndexRecord chunk = index.Record(number);
        bytes += std::max<size_t>(std::min<size_t>(chunk.end, size), chunk.offset) - chunk.offset;
        if (const std::optional<MapBounds> bounds = BoundsOfCell(chunk.latCell, chunk.lonCell)) {
            Cell& cell = cells_[{chunk.latCell, chunk.lonCell}];
            cell.bounds = *bounds;
            cell.chunks.push_back(number);
        }
    }
}

void StreetGrid::Read(Cell& cell) const {
    cell.squares.resize(kSquareOfLongParts + 1);
    StreetPart part;
    std::vector<int> squares;
    for (uint32_t chunk : cell.chunks) {
        StreetPartReader reader(streets_.Bytes(), index_.Record(chunk));
        for (StreetPartReader before = reader; reader.Next(part); before = reader) {
            squares.clear();
            ForEachSquare(cell.bounds, part.box, [&](int square) { squares.push_back(square); });
            if (squares.size() > kMaxSquaresOfPart) squares = {kSquareOfLongParts};
            for (int square : squares) cell.squares[square].push_back(cell.entries.size());
            cell.entries.push_back({part.box, chunk, before});
        }
    }
}

std::vector<const StreetGrid::Entry*> StreetGrid::PartsIn(const MapBounds& box) {
    std::vector<const Entry*> parts;
    const auto last = cells_.upper_bound({MapCellOf(box.north), INT_MAX});
    for (auto at = cells_.lower_bound({MapCellOf(int64_t{box.south} - 1), INT_MIN}); at != last; ++at) {
        Cell& cell = at->second;
        if (!BoxesOverlap(cell.bounds, box)) continue;
        if (cell.squares.empty()) Read(cell);
        const size_t first = parts.size();
        const auto collect = [&](int square) {
            for (uint32_t number : cell.squares[square]) {
                if (BoxesOverlap(cell.entries[number].box, box)) parts.push_back(&cell.entries[number]);
            }
        };
        ForEachSquare(cell.bounds, box, collect);
        collect(kSquareOfLongParts);
        std::sort(parts.begin() + first, parts.end());
        parts.erase(std::unique(parts.begin() + first, parts.end()), parts.end());
    }
    return parts;
}
