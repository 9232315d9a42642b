// The boxes and point lists of the records of indexed tables.
#include "mapengine/store/indexed_table.h"

#include "base/byte_writer.h"
#include "mapengine/map_file.h"

namespace {

// Whether the short way from one longitude to the other leads east.
bool LiesEastOf(int32_t lon, int32_t edge) {
    const int64_t difference = int64_t{lon} - edge;
    return (difference > 0 && difference < kHalfTurn) || difference < -kHalfTurn;
}

}  // namespace

std::vector<GeoPoint> ReadRecordPoints(const File& data, const IndexedRecord& record) {
    std::vector<uint8_t> bytes(record.pointCount * kGeoPointSize);
    if (data.ReadAt(record.dataPosition, bytes.data(), bytes.size()) != bytes.size()) return {};
    ByteReader reader(bytes);
    return ReadGeoPoints(reader, record.pointCount);
}

void DescribePoints(IndexedRecord& record, std::span<const GeoPoint> points) {
    const GeoPoint first = points.empty() ? GeoPoint{} : points[0];
    int32_t north = first.lat, south = north, east = first.lon, west = east;
    for (const GeoPoint point : points) {
        north = std::max(north, point.lat);
        south = std::min(south, point.lat);
        if (LiesEastOf(point.lon, east)) east = point.lon;
        if (LiesEastOf(west, point.lon)) west = point.lon;
    }
    record = {north, south, east, west, record.dataPosition, static_cast<uint16_t>(points.size())};
}

bool StoreRecordPoints(File& data, IndexedRecord& record, std::span<const GeoPoint> points) {
    if (points.empty() || points.size() > UINT16_MAX) return false;
    ByteWriter list;
    for (const GeoPoint point : points) list.U32(point.lat).U32(point.lon);
    const uint32_t position = StoreDataBlock(data, AsText(list.bytes));
    if (position == 0) return false;
    DescribePoints(record, points);
    record.dataPosition = position;
    return true;
}
