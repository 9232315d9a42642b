// The memory of map files, and the boxes, cell bitmaps and name searches that both map generations share.
#include "mapengine/map_file.h"

#include <chrono>
#include <unordered_map>

#include "platform/file.h"
#include "platform/file_view.h"

namespace {

// Small files, such as legends, are the ones that get edited. They are copied, so that they never change under a
// reader.
constexpr int64_t kLargestCopiedFile = 40 << 10;  // the largest legend has 34 kB
constexpr size_t kMostKeptFiles = 2000;
constexpr int64_t kMaxCellBitmapBytes = 65'504;

// File times are coarse: a file this young can change again and keep its time.
constexpr std::chrono::milliseconds kSettlingTime{20};

struct CachedFile {
    MapFile file;
    FileInfo info;
    bool settled = false;
    uint64_t lastUse = 0;
};

std::unordered_map<std::string, CachedFile> gFiles;
uint64_t gUseCount = 0;

int gSteadyScopes = 0;
std::unordered_map<std::string, MapFile> gSteadyFiles;  // also the missing ones

bool HasSettled(const FileInfo& info) {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::abs(now - std::chrono::nanoseconds(info.modified)) > kSettlingTime;
}

void ForgetOldestFile() {
    gFiles.erase(std::ranges::min_element(gFiles, {}, [](const auto& item) { return item.second.lastUse; }));
}

// Equal content stays the same MapFile, so that what was built from it stays good.
MapFile CopyOf(const std::string& path, const MapFile& before) {
    std::optional<std::string> bytes = ReadWholeFile(path);
    if (!bytes) return {};
    if (before && before.content->size() <= kLargestCopiedFile && *before.content == *bytes) return before;
    const auto copy = std::make_shared<std::pair<std::string, std::string_view>>(std::move(*bytes), "");
    copy->second = copy->first;
    return {{copy, &copy->second}};
}

MapFile ReadAnew(const std::string& path, const FileInfo& info) {
    const bool settled = HasSettled(info);
    const MapFile file =
        info.size > kLargestCopiedFile ? MapFile{MapViewOfFile(path)} : CopyOf(path, gFiles[path].file);
    gFiles[path] = {file, info, settled && file, ++gUseCount};
    if (gFiles.size() > kMostKeptFiles) ForgetOldestFile();
    return file;
}

MapFile LookAtFile(const std::string& path) {
    const std::optional<FileInfo> info = GetFileInfo(path);
    if (!info || info->isFolder) {
        gFiles.erase(path);
        return {};
    }
    const auto found = gFiles.find(path);
    if (found == gFiles.end() || !found->second.settled || found->second.info != *info) return ReadAnew(path, *info);
    found->second.lastUse = ++gUseCount;
    return found->second.file;
}

}  // namespace

MapFile OpenMapFile(const std::string& path) {
    if (gSteadyScopes == 0) return LookAtFile(path);
    const auto [entry, isNew] = gSteadyFiles.try_emplace(path);
    if (isNew) entry->second = LookAtFile(path);
    return entry->second;
}

ScopedSteadyMapFiles::ScopedSteadyMapFiles() {
    ++gSteadyScopes;
}

ScopedSteadyMapFiles::~ScopedSteadyMapFiles() {
    if (--gSteadyScopes == 0) gSteadyFiles.clear();
}

MapBounds ReadMapBounds(ByteReader& reader) {
    return {reader.I32(), reader.I32(), reader.I32(), reader.I32()};
}

std::vector<GeoPoint> ReadGeoPoints(ByteReader& reader, size_t count) {
    ByteReader list(reader.Bytes(count * kGeoPointSize));
    std::vector<GeoPoint> points(list.Size() / kGeoPointSize);
    for (GeoPoint& point : points) point = {list.I32(), list.I32()};
    return points;
}

std::optional<MapBounds> WidenByAreaLayer(std::optional<MapBounds> box, const std::string& basePath) {
    MapBounds whole = box.value_or(kNoMapBounds);
    const MapFile blocks = OpenMapFile(basePath + ".bnd");
    ByteReader reader(blocks.Bytes());
    const MapBounds areas = ReadMapBounds(reader);
    if (reader.Ok()) whole.Widen(areas);
    if (whole.north < whole.south) return std::nullopt;
    return whole;
}

std::optional<MapBounds> BoundsOfCell(int latCell, int lonCell, int multiplier) {
    const int64_t size = int64_t{kMapCellSize} * multiplier;
    const int64_t south = latCell * size, west = lonCell * size;
    if (south + size <= -kHalfTurn / 2 || south >= kHalfTurn / 2 || west < 0 || west >= kFullTurn) return std::nullopt;
    return MapBounds{int32_t(south + size), int32_t(south), int32_t(west + size), int32_t(west)};
}

std::optional<MapCellBitmap> MakeCellBitmap(const MapBounds& box) {
    if (box.north < box.south || box.east < box.west || int64_t{box.east} - box.west > kHalfTurn) return std::nullopt;
    const int firstRow = MapCellOf(box.south), firstColumn = MapCellOf(box.west);
    const std::optional<MapBounds> first = BoundsOfCell(firstRow, firstColumn);
    const int rows = MapCellOf(box.north) - firstRow + 1;
    const int bytesPerRow = (MapCellOf(box.east) - firstColumn + 8) / 8;
    if (!first || int64_t{rows} * bytesPerRow > kMaxCellBitmapBytes) return std::nullopt;
    return MapCellBitmap{first->south, first->west, bytesPerRow, rows, std::vector<uint8_t>(rows * bytesPerRow)};
}

size_t FirstNameNotBelow(ByteSpan names, size_t first, const std::function<bool(std::string_view)>& below) {
    // Both limits are always the start of a name, or the end of the file.
    size_t low = std::min(first, names.size()), high = names.size();
    while (low < high) {
        size_t start = low + (high - low) / 2;
        while (start > low && names[start - 1] != 0) --start;
        const std::string_view name = TextAt(names, start);
        if (below(name.substr(0, kMaxStreetNameLength))) {
            low = start + name.size() + 1;
        } else {
            high = start;
        }
    }
    return high;
}
