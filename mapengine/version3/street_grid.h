// Finds the street parts near a place without reading a whole cell: a grid over each cell, built at its first use.
#pragma once

#include <map>
#include <vector>

#include "mapengine/version3/map_files3.h"

class StreetGrid {
public:
    struct Entry {
        MapBounds box;
        uint32_t chunk = 0;       // the number of its index record
        StreetPartReader reader;  // stands before the part
    };

    // The grid of a map. It is good while the caller holds the two files, and goes with them.
    static StreetGrid& Of(const MapIndex& index, const MapFile& streets);

    // The parts whose boxes meet the box, in the order of the file. Good until the next call.
    std::vector<const Entry*> PartsIn(const MapBounds& box);

    StreetGrid(const MapIndex& index, const MapFile& streets);

private:
    struct Cell {
        MapBounds bounds;
        std::vector<uint32_t> chunks;
        std::vector<Entry> entries;
        std::vector<std::vector<uint32_t>> squares;  // numbers of entries; empty until the cell is read
        uint64_t lastUse = 0;
        size_t bytes = 0;  // of the entries and squares
    };

    void Read(Cell& cell) const;
    static void KeepMemoryBounded();

    std::weak_ptr<const std::string_view> index_, streets_;
    std::map<std::pair<int, int>, Cell> cells_;  // by row and column
};
