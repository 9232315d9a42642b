// The grid of street parts that makes the search for the nearest street quick.
#include "mapengine/version3/street_grid.h"

#include <climits>
#include <list>
#include <utility>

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

constexpr size_t kMostBytes = 64 << 20;  // of the cells of all maps together

std::list<StreetGrid> gGrids;
uint64_t gUseCount = 0;
bool gCellWasRead = false;

}  // namespace

StreetGrid& StreetGrid::Of(const MapIndex& index, const MapFile& streets) {
    const auto isOf = [](const auto& held, const MapFile& file) {
        return !held.owner_before(file.content) && !file.content.owner_before(held);
    };
    for (StreetGrid& grid : gGrids)
        if (isOf(grid.streets_, streets) && isOf(grid.index_, index.File())) return grid;
    gGrids.remove_if([](const StreetGrid& grid) { return grid.index_.expired() || grid.streets_.expired(); });
    return gGrids.emplace_back(index, streets);
}

void StreetGrid::KeepMemoryBounded() {
    std::vector<Cell*> read;
    for (StreetGrid& grid : gGrids)
        for (auto& [place, cell] : grid.cells_)
            if (cell.bytes > 0) read.push_back(&cell);
    std::ranges::sort(read, std::greater(), &Cell::lastUse);
    size_t total = 0;
    for (Cell* cell : read)
        if (total += cell->bytes; total > kMostBytes && cell != read[0])
            *cell = {cell->bounds, std::move(cell->chunks)};
}

StreetGrid::StreetGrid(const MapIndex& index, const MapFile& streets)
    : index_(index.File().content), streets_(streets.content) {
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
    const MapIndex index(MapFile{index_.lock()});
    const MapFile streets{streets_.lock()};
    size_t listed = 0;
    StreetPart part;
    std::vector<int> squares;
    for (uint32_t chunk : cell.chunks) {
        StreetPartReader reader(streets.Bytes(), index.Record(chunk));
        for (StreetPartReader before = reader; reader.Next(part); before = reader) {
            squares.clear();
            ForEachSquare(cell.bounds, part.box, [&](int square) { squares.push_back(square); });
            if (squares.size() > kMaxSquaresOfPart) squares = {kSquareOfLongParts};
            for (int square : squares) cell.squares[square].push_back(cell.entries.size());
            cell.entries.push_back({part.box, chunk, before});
            listed += squares.size();
        }
    }
    cell.entries.shrink_to_fit();
    cell.bytes = cell.entries.size() * sizeof(Entry) + cell.squares.size() * sizeof cell.squares[0] +
                 2 * listed * sizeof(uint32_t);
    gCellWasRead = true;
}

std::vector<const StreetGrid::Entry*> StreetGrid::PartsIn(const MapBounds& box) {
    if (std::exchange(gCellWasRead, false)) KeepMemoryBounded();
    std::vector<const Entry*> parts;
    const auto last = cells_.upper_bound({MapCellOf(box.north), INT_MAX});
    for (auto at = cells_.lower_bound({MapCellOf(int64_t{box.south} - 1), INT_MIN}); at != last; ++at) {
        Cell& cell = at->second;
        if (!BoxesOverlap(cell.bounds, box)) continue;
        if (cell.squares.empty()) Read(cell);
        cell.lastUse = ++gUseCount;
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
