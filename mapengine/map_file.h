// Read-only map files, kept at hand between calls, and what the index files of both map generations share.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "base/byte_reader.h"
#include "mapengine/address_record.h"

// The whole content of a file. Copies are cheap and keep it alive; a missing file is false and has no bytes.
struct MapFile {
    std::shared_ptr<const std::string_view> content;

    explicit operator bool() const { return content != nullptr; }
    bool operator==(const MapFile&) const = default;  // the same reading of the same file
    ByteSpan Bytes() const { return content ? AsBytes(*content) : ByteSpan(); }
};

// Looks at the file at every call, but opens it only when it is new or has changed. Of a large file only what is
// used is read.
MapFile OpenMapFile(const std::string& path);

// For a burst of look-ups: while one of these lives, each file is looked at only once.
struct ScopedSteadyMapFiles {
    ScopedSteadyMapFiles();
    ScopedSteadyMapFiles(const ScopedSteadyMapFiles&) = delete;
    ~ScopedSteadyMapFiles();
};

// The first of 0..count for which `below` is false, given that it is true for all before and false for all after.
template <typename Below>
size_t FirstRecordNotBelow(size_t count, Below below) {
    size_t low = 0;
    while (low < count) {
        const size_t middle = low + (count - low) / 2;
        if (below(middle)) {
            low = middle + 1;
        } else {
            count = middle;
        }
    }
    return low;
}

constexpr size_t kMapHeaderSize = 32;
constexpr size_t kMaxStreetNameLength = 49;

// Four i32: north, south, east, west.
MapBounds ReadMapBounds(ByteReader& reader);

// Pairs of i32 latitude and longitude; none unless all are there.
constexpr size_t kGeoPointSize = 8;
std::vector<GeoPoint> ReadGeoPoints(ByteReader& reader, size_t count);

// The box of an index header (empty without one), widened by the box of the map's area layer. None when both are
// missing.
std::optional<MapBounds> WidenByAreaLayer(std::optional<MapBounds> box, const std::string& basePath);

// The edges of a cell; none for numbers that name no place on earth.
std::optional<MapBounds> BoundsOfCell(int latCell, int lonCell, int multiplier = 1);

// An empty bitmap over the box; none when the box is wider than half the earth or has too many cells.
std::optional<MapCellBitmap> MakeCellBitmap(const MapBounds& box);

// The street name at an offset of a name file.
inline std::string_view StreetNameAt(ByteSpan names, size_t offset) {
    return TextAt(names, offset, kMaxStreetNameLength);
}

// The offset of the first name, from `first` on, for which `below` is false, or the length of the sorted name file.
size_t FirstNameNotBelow(ByteSpan names, size_t first, const std::function<bool(std::string_view)>& below);
