// Finds the pieces of streets near a place without reading a whole cell of the map: a grid over each cell, built at its
// first use. Both generations of maps use it; a `Source` reads the files of one:
//
//     using Piece;                                  // what is kept of a piece of a street
//     Source(const MapFile& index, const MapFile& streets);
//     size_t ChunkCount() const;
//     Chunk(number) const;                          // with latCell, lonCell, offset and end
//     ForEachPiece(number, visit(box, piece)) const;  // of a chunk
#pragma once

#include <climits>
#include <list>
#include <map>
#include <utility>
#include <vector>

#include "mapengine/map_file.h"
#include "mapengine/streets/geometry.h"

template <class Source>
class StreetGrid {
public:
    struct Entry {
        MapBounds box;
        uint32_t chunk = 0;
        typename Source::Piece piece;
    };

    // The grid of a map. It is good while the caller holds the two files, and goes with them.
    static StreetGrid& Of(const MapFile& index, const MapFile& streets) {
        const auto isOf = [](const auto& held, const MapFile& file) {
            return !held.owner_before(file.content) && !file.content.owner_before(held);
        };
        for (StreetGrid& grid : gGrids)
            if (isOf(grid.streets_, streets) && isOf(grid.index_, index)) return grid;
        gGrids.remove_if([](const StreetGrid& grid) { return grid.index_.expired() || grid.streets_.expired(); });
        return gGrids.emplace_back(index, streets);
    }

    StreetGrid(const MapFile& index, const MapFile& streets) : index_(index.content), streets_(streets.content) {
        // Chunks of a damaged index can overlap: the file is not read over and over for them.
        constexpr size_t kMaxReadings = 4;
        const Source source(index, streets);
        const size_t size = streets.Bytes().size();
        size_t bytes = 0;
        for (size_t number = 0; number < source.ChunkCount() && bytes <= kMaxReadings * size; ++number) {
            const auto chunk = source.Chunk(number);
            bytes += std::max<size_t>(std::min<size_t>(chunk.end, size), chunk.offset) - chunk.offset;
            if (const std::optional<MapBounds> bounds = BoundsOfCell(chunk.latCell, chunk.lonCell)) {
                Cell& cell = cells_[{chunk.latCell, chunk.lonCell}];
                cell.bounds = *bounds;
                cell.chunks.push_back(number);
            }
        }
    }

    // The pieces whose boxes meet the box, in the order of the file. Good until the next call.
    std::vector<const Entry*> PiecesIn(const MapBounds& box) {
        if (std::exchange(gCellWasRead, false)) KeepMemoryBounded();
        std::vector<const Entry*> pieces;
        const auto last = cells_.upper_bound({MapCellOf(box.north), INT_MAX});
        for (auto at = cells_.lower_bound({MapCellOf(int64_t{box.south} - 1), INT_MIN}); at != last; ++at) {
            Cell& cell = at->second;
            if (!BoxesOverlap(cell.bounds, box)) continue;
            if (cell.squares.empty()) Read(cell);
            cell.lastUse = ++gUseCount;
            const size_t first = pieces.size();
            const auto collect = [&](int square) {
                for (const uint32_t number : cell.squares[square])
                    if (BoxesOverlap(cell.entries[number].box, box)) pieces.push_back(&cell.entries[number]);
            };
            ForEachSquare(cell.bounds, box, collect);
            collect(kSquareOfLongPieces);
            std::sort(pieces.begin() + first, pieces.end());
            pieces.erase(std::unique(pieces.begin() + first, pieces.end()), pieces.end());
        }
        return pieces;
    }

private:
    struct Cell {
        MapBounds bounds;
        std::vector<uint32_t> chunks;
        std::vector<Entry> entries;
        std::vector<std::vector<uint32_t>> squares;  // numbers of entries; empty until the cell is read
        uint64_t lastUse = 0;
        size_t bytes = 0;  // of the entries and squares
    };

    static constexpr int kSquaresAcross = 64;  // a square is about 290 m high

    // A piece that lies in more squares than this is listed once, in a square of its own that every search looks at.
    // So a damaged file, whose pieces run all over the cell, cannot make the grid huge.
    static constexpr size_t kMaxSquaresOfPiece = 64;
    static constexpr int kSquareOfLongPieces = kSquaresAcross * kSquaresAcross;

    template <typename Visit>
    static void ForEachSquare(const MapBounds& cell, const MapBounds& box, Visit visit) {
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

    void Read(Cell& cell) const {
        cell.squares.resize(kSquareOfLongPieces + 1);
        const Source source(MapFile{index_.lock()}, MapFile{streets_.lock()});
        size_t listed = 0;
        std::vector<int> squares;
        for (const uint32_t chunk : cell.chunks) {
            source.ForEachPiece(chunk, [&](const MapBounds& box, const typename Source::Piece& piece) {
                squares.clear();
                ForEachSquare(cell.bounds, box, [&](int square) { squares.push_back(square); });
                if (squares.size() > kMaxSquaresOfPiece) squares = {kSquareOfLongPieces};
                for (const int square : squares) cell.squares[square].push_back(cell.entries.size());
                cell.entries.push_back({box, chunk, piece});
                listed += squares.size();
            });
        }
        cell.entries.shrink_to_fit();
        cell.bytes = cell.entries.size() * sizeof(Entry) + cell.squares.size() * sizeof cell.squares[0] +
                     2 * listed * sizeof(uint32_t);
        gCellWasRead = true;
    }

    static void KeepMemoryBounded() {
        constexpr size_t kMostBytes = 64 << 20;  // of the cells of all maps together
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

    inline static std::list<StreetGrid> gGrids;
    inline static uint64_t gUseCount = 0;
    inline static bool gCellWasRead = false;

    std::weak_ptr<const std::string_view> index_, streets_;
    std::map<std::pair<int, int>, Cell> cells_;  // by row and column
};
