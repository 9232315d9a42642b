// Tables of shapes: each record has a box, and a list of points in a heap file.
#pragma once

#include <span>

#include "mapengine/address_record.h"
#include "mapengine/store/heap_file.h"
#include "mapengine/store/record_table.h"

// A record of such a table is a packed struct derived from this one.
#pragma pack(push, 1)
struct IndexedRecord {
    int32_t north = 0;
    int32_t south = 0;
    int32_t east = 0;  // below west: the box lies across longitude 0
    int32_t west = 0;
    uint32_t dataPosition = 0;
    uint16_t pointCount = 0;

    MapBounds Box() const { return {north, south, east, west}; }
};
#pragma pack(pop)
static_assert(sizeof(IndexedRecord) == 22);

// Empty when the file does not hold them all.
std::vector<GeoPoint> ReadRecordPoints(const File& data, const IndexedRecord& record);

// Fills in the record's box and count.
void DescribePoints(IndexedRecord& record, std::span<const GeoPoint> points);

// Writes the points and fills in the record's box, position and count. False for no points or more than 65,535.
bool StoreRecordPoints(File& data, IndexedRecord& record, std::span<const GeoPoint> points);
