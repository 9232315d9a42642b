// The records that both map generations answer with: boxes, cells, and the address of a point.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/geo/projection.h"

// A box in position units, in the order of the files. With west above east it lies across longitude 0.
struct MapBounds {
    int32_t north = 0;
    int32_t south = 0;
    int32_t east = 0;
    int32_t west = 0;

    bool operator==(const MapBounds&) const = default;
    // Edges included; the box must not wrap.
    bool Contains(int32_t lat, int32_t lon) const { return south <= lat && lat <= north && west <= lon && lon <= east; }
    void Widen(const MapBounds& other);
    void Widen(GeoPoint point) { Widen(MapBounds{point.lat, point.lat, point.lon, point.lon}); }
};

// Meets nothing; widening it by a point gives that point.
constexpr MapBounds kNoMapBounds{-kPoleLatitude, kPoleLatitude, 0, kFullTurn};

// Maps index their streets by cells of 10 arc-minutes.
constexpr int32_t kMapCellSize = 60'000;

constexpr int32_t MapCellOf(int64_t units, int64_t cellSize = kMapCellSize) {
    return static_cast<int32_t>((units < 0 ? units - cellSize + 1 : units) / cellSize);
}

// Which cells a map holds, for callers that test many points.
struct MapCellBitmap {
    int32_t south = 0;  // edge of the first row
    int32_t west = 0;   // edge of the first column
    int32_t bytesPerRow = 0;
    int32_t rows = 0;
    std::vector<uint8_t> bits;

    void SetCell(int latCell, int lonCell);  // ignores a cell outside
    bool Contains(int32_t lat, int32_t lon) const;
};

// What is drawn at the label of a street.
enum StreetKind : uint8_t { kStreetDotted = 0, kStreetOneWay = 1, kStreetOneWayReversed = 2, kStreetPlain = 3 };

// The street nearest to a point.
struct StreetAddressRecord {
    uint32_t houseNumber = 0;  // 0: that side has no numbers
    std::string prefix;        // before and after the number
    std::string suffix;
    std::string street;
    std::string city;
    std::string secondCity;
    std::string postalCode;
    GeoPoint segmentStart{};
    GeoPoint segmentEnd{};
    uint8_t styleHigh = 0;  // the legend record is styleHigh * 256 + styleLow
    uint8_t styleLow = 0;
    uint8_t streetKind = 0;
    uint8_t stateCode = 0;  // version 2 only
    double distance = 0;    // metres from the point
};
