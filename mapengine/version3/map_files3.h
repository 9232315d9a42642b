// The files of a version-3 street map: ".index", ".streets", ".names", ".links" and its city file.
// A missing, short or foreign file is no error here: it holds no data.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "mapengine/map_file.h"

constexpr std::string_view kMap3Magic = "KTZ Vector Map3";

// The cells that hold streets; none for a map that is missing or too large for it (use PointInMapIndex then).
std::optional<MapCellBitmap> ReadMapIndexHeader(const std::string& basePath);
bool PointInMapIndex(const std::string& basePath, int32_t lat, int32_t lon);
// The box around the streets and the areas of the map.
std::optional<MapBounds> MapBoundsFromBnd(const std::string& basePath);

MapFile OpenCityFile(const std::string& basePath);
std::string LookupCityName(const std::string& basePath, uint32_t cityCode);

// A postal code with this top byte holds three characters, the first in its lowest byte.
constexpr uint32_t kPostalLetters = 0xFF000000;
// Empty for 0; a number has at least five digits.
std::string FormatPostalCode(uint32_t postalCode);

// One chunk of ".streets": the polylines of one cell that share style, cities and postal codes.
struct MapIndexRecord {
    int16_t latCell = 0;
    int16_t lonCell = 0;
    uint16_t style = 0;
    uint32_t offset = 0;
    uint32_t end = 0;  // the offset of the next record
    std::array<uint32_t, 2> cities{};
    std::array<uint32_t, 2> postalCodes{};
};

// The ".index" file: a header, then records sorted by cell and offset. The last only closes the chunk before it.
class MapIndex {
public:
    explicit MapIndex(MapFile file);

    bool Valid() const { return valid_; }
    const MapFile& File() const { return file_; }
    const MapBounds& Box() const { return box_; }
    size_t ChunkCount() const { return chunkCount_; }
    MapIndexRecord Record(size_t number) const;

    // The chunk that holds an offset of ".streets"; the first when all begin behind it.
    std::optional<MapIndexRecord> FindIndexRecordForOffset(uint32_t offset) const;
    // Moves `number` past the next chunk whose cell meets the box and gives it. Start with 0.
    std::optional<MapIndexRecord> NextIndexRecord(size_t& number, const MapBounds& box) const;

private:
    MapFile file_;
    MapBounds box_;
    size_t chunkCount_ = 0;
    bool valid_ = false;
};

enum Numbering : uint8_t { kEvenNumbers, kOddNumbers, kEveryNumber, kSingleNumber };

// The numbers on one side of a part, from its start to its end. The texts point into the file.
struct HouseNumberBlock {
    uint32_t first = 0;
    uint32_t second = 0;
    uint8_t numbering = kEvenNumbers;
    std::string_view prefix;
    std::string_view suffix;
};

constexpr size_t kMaxPartsInPolyline = 64;
constexpr size_t kMaxSegmentsInPart = 32;

// The first byte of a part. Its points follow, then its house numbers.
constexpr uint8_t kPartCountMask = 0x1F;  // points less one
constexpr uint8_t kPartShortForm = 0x20;  // steps of two i8 instead of two u16 from the corner of the cell
constexpr uint8_t kPartHasNumbers[] = {0x40, 0x80};

// A piece of a polyline, usually from one crossing to the next.
struct StreetPart {
    uint32_t nameOffset = 0;  // in ".names"; 0: unnamed
    uint8_t kind = kStreetPlain;
    bool startsPolyline = false;
    std::array<GeoPoint, kMaxSegmentsInPart + 1> pointStore{};
    size_t pointCount = 0;
    MapBounds box;
    std::array<std::optional<HouseNumberBlock>, 2> sides;  // left, right

    // Begins where the part before it ended.
    std::span<const GeoPoint> Points() const { return {pointStore.data(), pointCount}; }
};

// Reads the parts of a chunk in order. A copy goes on from the same place.
class StreetPartReader {
public:
    // From the start of the chunk, or from the polyline at `offset` inside it.
    StreetPartReader(ByteSpan streets, const MapIndexRecord& chunk) : StreetPartReader(streets, chunk, chunk.offset) {}
    StreetPartReader(ByteSpan streets, const MapIndexRecord& chunk, uint32_t offset);

    // False at the end of the chunk, and at a part that runs past it.
    bool Next(StreetPart& part);
    bool InsidePolyline() const { return partsLeft_ > 0; }

private:
    GeoPoint ReadAbsolutePoint();

    ByteReader reader_;
    GeoPoint corner_{};
    GeoPoint position_{};
    uint32_t header_ = 0;
    int partsLeft_ = 0;
};

// The parts of the one polyline at an offset of ".streets".
std::vector<StreetPart> ReadStreetPolyline(ByteSpan streets, const MapIndexRecord& chunk, uint32_t offset);
