// Tables of shapes: each record has a box, and a list of points in a heap file.
#pragma once

#include <span>

#include "mapengine/draw/polygon_geometry.h"
#include "mapengine/store/heap_file.h"
#include "mapengine/store/record_table.h"
#include "mapengine/streets/geometry.h"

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

template <class Record>
struct IndexedRecordTable {
    std::vector<Record> records;
    std::string dataPath;
    File data;  // open for the table's life
};

// Empty when the file does not hold them all.
std::vector<GeoPoint> ReadRecordPoints(const File& data, const IndexedRecord& record);

// Fills in the record's box and count.
void DescribePoints(IndexedRecord& record, std::span<const GeoPoint> points);

// Writes the points and fills in the record's box, position and count. False for no points or more than 65,535.
bool StoreRecordPoints(File& data, IndexedRecord& record, std::span<const GeoPoint> points);

// A missing table file gives an empty table. None when its length does not fit its count, or the data file does not
// open.
template <class Record>
std::optional<IndexedRecordTable<Record>> LoadIndexedTable(const std::string& tablePath, const std::string& dataPath) {
    static_assert(std::is_base_of_v<IndexedRecord, Record>);
    auto records = LoadRecordTable<Record>(tablePath, TableLength::MustMatch);
    File data = records ? OpenOrCreateDataFile(dataPath) : File();
    if (!data) return std::nullopt;
    return IndexedRecordTable<Record>{std::move(*records), GetFullPathName(dataPath), std::move(data)};
}

template <class Record>
bool SaveIndexedTable(IndexedRecordTable<Record>& table, const std::string& tablePath) {
    if (!SaveRecordTable(table.records, tablePath)) return false;
    table.data = OpenOrCreateDataFile(table.dataPath);
    return true;
}

template <class Record>
void EmptyIndexedTable(IndexedRecordTable<Record>& table) {
    table.records.clear();
    ResetDataFile(table.data);
}

// Calls visit(record, points, index) for the records whose box meets this one, in the order of the table; not for those
// whose points cannot be read. Record and points are copies, so `visit` may insert and delete.
template <class Record, class Visit>
void ForEachRecordInBox(const IndexedRecordTable<Record>& table, int32_t minLat, int32_t west, int32_t maxLat,
                        int32_t east, Visit visit) {
    for (int index = 0; index < std::ssize(table.records); ++index) {
        if (!BoxesOverlap(table.records[index].Box(), {maxLat, minLat, east, west})) continue;
        const Record record = table.records[index];
        const std::vector<GeoPoint> points = ReadRecordPoints(table.data, record);
        if (!points.empty()) visit(record, points, index);
    }
}

// Completes the caller's record and inserts it at the index, or at the nearer end. False when the points were refused.
template <class Record>
bool InsertIndexedRecord(IndexedRecordTable<Record>& table, Record& record, std::span<const GeoPoint> points,
                         int index) {
    if (!StoreRecordPoints(table.data, record, points)) return false;
    table.records.insert(table.records.begin() + std::clamp<ptrdiff_t>(index, 0, std::ssize(table.records)), record);
    return true;
}

template <class Record>
void DeleteIndexedRecord(IndexedRecordTable<Record>& table, int index) {
    if (index < 0 || index >= std::ssize(table.records)) return;
    const uint32_t position = table.records[index].dataPosition;
    DeleteRecord(table.records, index);
    FreeDataBlock(table.data, position);
}

template <class Record>
void MoveIndexedRecord(IndexedRecordTable<Record>& table, int from, int to) {
    if (from < 0 || from >= std::ssize(table.records)) return;
    const Record record = table.records[from];
    DeleteRecord(table.records, from);
    table.records.insert(table.records.begin() + std::clamp<ptrdiff_t>(to, 0, std::ssize(table.records)), record);
}

// The last record whose polygon holds the point.
template <class Record>
std::optional<Record> FindRecordContainingPoint(const IndexedRecordTable<Record>& table, int32_t lat, int32_t lon) {
    for (auto record = table.records.rbegin(); record != table.records.rend(); ++record) {
        if (BoxesOverlap(record->Box(), {lat, lat, lon, lon}) &&
            PointInPolygon(lat, lon, ReadRecordPoints(table.data, *record))) {
            return *record;
        }
    }
    return std::nullopt;
}
