// A town as plain text: "<base>.streets", "<base>.areas" and "<base>.places". The comments at the top of the files in
// samples/town give the columns.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/geo/projection.h"

enum class RoadClass { Path, Motorway, Primary, Secondary, Tertiary, Residential, Service, Railway };

// From the first point of a block to its last; 0 and 0 for a side without houses.
struct HouseRange {
    uint32_t first = 0;
    uint32_t last = 0;
};

// The piece of a street between two crossings or ends. Blocks that meet share that point exactly.
// Texts are code page 1255; of each pair the first is the left side.
struct TownBlock {
    RoadClass roadClass = RoadClass::Residential;
    std::string name{};
    std::string route{};  // "US 9"
    int oneWay = 0;       // 1: in point order, -1: against it
    std::array<HouseRange, 2> houses{};
    std::array<std::string, 2> cities{};
    std::array<std::string, 2> postalCodes{};
    std::vector<GeoPoint> points{};
};

enum class AreaKind { Residential, Industrial, Forest, Park, Water };

struct TownArea {
    AreaKind kind = AreaKind::Park;
    std::string name{};
    std::vector<GeoPoint> ring{};
};

struct TownPlace {
    std::string kind;
    std::string name;
    GeoPoint point;
};

struct Town {
    std::vector<TownBlock> blocks;
    std::vector<TownArea> areas;  // a later one lies on top
    std::vector<TownPlace> places{};
};

// The areas and places may be missing. Throws std::runtime_error, naming the file and the line. Tells the user, on
// standard error, of letters that code page 1255 lacks.
Town ReadTown(const std::string& basePath);

// The town of samples/town, which lies under the program's start view.
Town SampleTown();
