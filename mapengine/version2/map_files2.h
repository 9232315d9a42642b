// The files of a version-2 street map: cells ".idx", segments ".cst", points ".ccr", names ".nam", links ".lnk".
// A missing, short or foreign file is no error here: it holds no data.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "mapengine/map_file.h"

constexpr std::string_view kMap2Magic = "KTZ Vector Map";

// The cells that hold streets; none for a map that is missing or too large for it (use PointInMapIdx then).
std::optional<MapCellBitmap> ReadMapIdxHeader(const std::string& basePath);
bool PointInMapIdx(const std::string& basePath, int32_t lat, int32_t lon);
// The box around the streets and the areas of the map.
std::optional<MapBounds> MapBoundsFromIdx(const std::string& basePath);

// A file of that name in the current folder stands in for one that is missing.
MapFile OpenMapFileOrCopyHere(const std::string& path);

struct MapCell {
    uint32_t offset = 0;  // its segments in ".cst"
    uint32_t end = 0;
    int16_t latCell = 0;
    int16_t lonCell = 0;
};

// The ".idx" file: a header, then one record for each cell, sorted, and as a rule an end record.
class MapCellIndex {
public:
    explicit MapCellIndex(MapFile file);

    // Position units in one unit of the files: 1, 100 or 6,000. 0 for a file that is no such index.
    int Multiplier() const { return multiplier_; }
    const MapFile& File() const { return file_; }
    const MapBounds& Box() const { return box_; }
    size_t RecordCount() const { return recordCount_; }
    MapCell Record(size_t number) const;

    std::optional<MapCell> CellOfSegment(uint32_t offset) const;
    // Moves `number` past the next cell that meets the box and gives it. Start with 0.
    std::optional<MapCell> NextCell(size_t& number, const MapBounds& box) const;

private:
    MapFile file_;
    MapBounds box_;
    size_t recordCount_ = 0;
    int multiplier_ = 0;
};

constexpr size_t kMapSegmentSize = 20;

// One piece of a street inside one cell.
struct MapSegment {
    uint32_t streetKey = 0;  // the offset of the name in ".nam"
    uint16_t style = 0;      // class * 256 + subtype
    uint8_t kind = kStreetPlain;
    bool numbered = false;
    uint32_t pointOffset = 0;
    uint16_t pointCount = 0;
    uint32_t cityCode = 0;
    uint8_t stateCode = 0;
    std::array<uint8_t, 4> coarseBox{};  // north, south, east, west, in 256 units from the corner of the cell

    MapBounds Box(const MapCell& cell, int multiplier = 1) const;
};
std::optional<MapSegment> ReadMapSegment(ByteSpan segments, size_t offset);

struct SegmentPoint {
    GeoPoint position{};
    std::array<uint32_t, 2> numbers{};  // the house numbers left and right; 0: none
};
// Replaces `points`; leaves none when the list runs past the end of ".ccr".
void ReadSegmentPoints(ByteSpan pointFile, const MapSegment& segment, const MapCell& cell, int multiplier,
                       std::vector<SegmentPoint>& points);

// The files of a map that hold its geometry.
struct SegmentFiles {
    explicit SegmentFiles(const std::string& basePath);
    bool Valid() const { return index.Multiplier() != 0 && segments && points; }

    // Visits the segments that meet the box, until the visitor answers true.
    void ForEachSegment(const MapBounds& box,
                        const std::function<bool(const MapSegment&, const MapCell&)>& visit) const;

    MapCellIndex index;
    MapFile segments;
    MapFile points;
};

struct LinkedSegment {
    uint32_t offset = 0;  // in ".cst"
    MapSegment segment;
};
// The segments of one street, in the order of its links.
std::vector<LinkedSegment> ReadStreetSegments(const std::string& basePath, uint32_t streetKey);
