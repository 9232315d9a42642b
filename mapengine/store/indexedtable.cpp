// The boxes and point lists of the records of indexed tables.
#include "mapengine/store/indexedtable.h"

#include "mapengine/bytewriter.h"

namespace {

constexpr size_t kPointSize = 8;

// Whether the short way from one longitude to the other leads east.
bool LiesEastOf(int32_t lon, int32_t edge) {
    const int64_t difference = int64_t{lon} - edge;
    return (difference > 0 && difference < kHalfTurn) || difference < -kHalfTurn;
}

}  // namespace

bool RecordMeetsBox(const IndexedRecord& record, int32_t minLat, int32_t west, int32_t maxLat, int32_t east) {
    if (record.north < minLat || record.south > maxLat) return false;
    const int conditions = (record.west <= east) + (record.east >= west) + (record.west > record.east) + (west > east);
    return conditions >= 2;  // each box that wraps stands in for one of the two comparisons
}

std::vector<GeoPoint> ReadRecordPoints(const File& data, const IndexedRecord& record) {
    std::vector<uint8_t> bytes(record.pointCount * kPointSize);
    if (data.ReadAt(record.dataPosition, bytes.data(), bytes.size()) != bytes.size()) return {};
    ByteReader reader(bytes);
    std::vector<GeoPoint> points(record.pointCount);
    for (GeoPoint& point : points) point = {reader.I32(), reader.I32()};
    return points;
}

bool StoreRecordPoints(File& data, IndexedRecord& record, std::span<const GeoPoint> points) {
    if (points.empty() || points.size() > UINT16_MAX) return false;
    int32_t north = points[0].lat, south = north, east = points[0].lon, west = east;
    ByteWriter list;
    for (const GeoPoint point : points) {
        list.U32(point.lat).U32(point.lon);
        north = std::max(north, point.lat);
        south = std::min(south, point.lat);
        if (LiesEastOf(point.lon, east)) east = point.lon;
        if (LiesEastOf(west, point.lon)) west = point.lon;
    }
    const uint32_t position = StoreDataBlock(data, AsText(list.bytes));
    if (position == 0) return false;
    record = {north, south, east, west, position, static_cast<uint16_t>(points.size())};
    return true;
}
