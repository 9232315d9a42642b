// The files of record tables.
#include "mapengine/store/record_table.h"

#include "base/byte_writer.h"
#include "mapengine/map_file.h"
#include "platform/file.h"

namespace {

constexpr size_t kCountSize = 4;
constexpr size_t kWalkBufferSize = 1024;

// A damaged count must not eat the machine's memory.
constexpr uint64_t kMostMissingBytes = 16 << 20;

}  // namespace

std::optional<std::string> ReadTableFile(const std::string& path, size_t recordSize, TableLength rule) {
    std::string bytes = ReadWholeFile(path).value_or("");
    const uint64_t size = uint64_t{ByteReader(bytes).U32()} * recordSize;
    bytes.erase(0, kCountSize);
    if (size > bytes.size() + kMostMissingBytes) return std::nullopt;
    if (rule == TableLength::MustMatch && size != 0 && size != bytes.size()) return std::nullopt;
    bytes.resize(size);
    return bytes;
}

bool WriteTableFile(const std::string& path, const void* records, size_t count, size_t recordSize) {
    std::string bytes(AsText(ByteWriter().U32(count).bytes));
    return ReplaceFile(path, bytes += std::string_view(static_cast<const char*>(records), count * recordSize));
}

bool ForEachFileRecordInRange(const std::string& path, size_t recordSize, int32_t minKey, int32_t minSecond,
                              int32_t maxKey, int32_t maxSecond,
                              const std::function<void(std::string_view record, int index)>& visit) {
    const File file(path, FileMode::Read);
    if (!file || recordSize < sizeof(RecordKeys)) return false;
    const auto read = [&](size_t offset, size_t size) {
        std::string bytes(size, '\0');
        bytes.resize(file.ReadAt(offset, bytes.data(), size));
        return bytes;
    };
    const size_t stored = std::max<i64>(file.Size() - kCountSize, 0) / recordSize;
    const size_t count = std::min<size_t>(ByteReader(read(0, kCountSize)).U32(), stored);
    const auto below = [&](size_t index) {
        return ByteReader(read(kCountSize + index * recordSize, 4)).I32() < minKey;
    };

    std::string buffer;
    std::string_view rest;
    for (size_t index = FirstRecordNotBelow(count, below); index < count; ++index, rest.remove_prefix(recordSize)) {
        if (rest.empty()) {
            buffer =
                read(kCountSize + index * recordSize, std::max<size_t>(kWalkBufferSize / recordSize, 1) * recordSize);
            rest = buffer;
        }
        if (rest.size() < recordSize) break;
        const RecordKeys keys = KeysOfRecord(rest.data());
        if (keys.key > maxKey) break;
        if (InWrappingRange(keys.second, minSecond, maxSecond))
            visit(rest.substr(0, recordSize), static_cast<int>(index));
    }
    return true;
}
