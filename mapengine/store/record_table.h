// Sorted tables of map objects. A record is a packed struct that begins with an i32 key (its latitude) and an i32
// second value (its longitude); the file is a u32 count and the records as they lie in memory.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

template <class Record>
using RecordTable = std::vector<Record>;

struct RecordKeys {
    int32_t key = 0;
    int32_t second = 0;
};

inline RecordKeys KeysOfRecord(const void* record) {
    RecordKeys keys;
    std::memcpy(static_cast<void*>(&keys), record, sizeof keys);
    return keys;
}

// A range whose least value is above its greatest wraps around.
constexpr bool InWrappingRange(int32_t value, int32_t least, int32_t greatest) {
    return least <= greatest ? least <= value && value <= greatest : value >= least || value <= greatest;
}

// What to do with a file that has another length than its count says.
enum class TableLength { FillWithZeros, MustMatch };

// The bytes of a table file's records; no bytes for a missing file, none when the count cannot be believed.
std::optional<std::string> ReadTableFile(const std::string& path, size_t recordSize, TableLength rule);
bool WriteTableFile(const std::string& path, const void* records, size_t count, size_t recordSize);

// A missing file gives an empty table, a short one zeros for the records it lacks.
template <class Record>
std::optional<RecordTable<Record>> LoadRecordTable(const std::string& path,
                                                   TableLength rule = TableLength::FillWithZeros) {
    static_assert(std::is_trivially_copyable_v<Record> && sizeof(Record) >= sizeof(RecordKeys));
    const std::optional<std::string> bytes = ReadTableFile(path, sizeof(Record), rule);
    if (!bytes) return std::nullopt;
    RecordTable<Record> table(bytes->size() / sizeof(Record));
    std::copy(bytes->begin(), bytes->end(), reinterpret_cast<char*>(table.data()));
    return table;
}

// On failure the old file stays.
template <class Record>
bool SaveRecordTable(const RecordTable<Record>& table, const std::string& path) {
    return WriteTableFile(path, table.data(), table.size(), sizeof(Record));
}

// The index of the first record whose key is not below this one.
template <class Record>
int LowerBoundRecord(const RecordTable<Record>& table, int32_t key) {
    int low = -1;
    int high = static_cast<int>(table.size());
    while (high - low > 1) {
        const int middle = (low + high) / 2;
        (KeysOfRecord(&table[middle]).key < key ? low : high) = middle;
    }
    return high;
}

// Calls visit(record, index) in the order of the table. The record is a copy, so `visit` may insert and delete.
template <class Record, class Visit>
void ForEachRecordInRange(const RecordTable<Record>& table, int32_t minKey, int32_t minSecond, int32_t maxKey,
                          int32_t maxSecond, Visit visit) {
    for (int index = LowerBoundRecord(table, minKey); index < std::ssize(table); ++index) {
        const RecordKeys keys = KeysOfRecord(&table[index]);
        if (keys.key > maxKey) break;
        if (!InWrappingRange(keys.second, minSecond, maxSecond)) continue;
        const Record record = table[index];
        visit(record, index);
    }
}

// Returns the index of the new record, which goes before those with the same key and second value.
template <class Record>
int InsertRecordSorted(RecordTable<Record>& table, const Record& record) {
    const RecordKeys keys = KeysOfRecord(&record);
    int index = LowerBoundRecord(table, keys.key);
    for (; index < std::ssize(table); ++index) {
        const RecordKeys there = KeysOfRecord(&table[index]);
        if (there.key != keys.key || there.second >= keys.second) break;
    }
    table.insert(table.begin() + index, record);
    return index;
}

// An index outside the table does nothing.
template <class Record>
void DeleteRecord(RecordTable<Record>& table, int index) {
    if (index >= 0 && index < std::ssize(table)) table.erase(table.begin() + index);
}

// The walk of ForEachRecordInRange on a table file, without loading it. False when the file does not open.
bool ForEachFileRecordInRange(const std::string& path, size_t recordSize, int32_t minKey, int32_t minSecond,
                              int32_t maxKey, int32_t maxSecond,
                              const std::function<void(std::string_view record, int index)>& visit);
