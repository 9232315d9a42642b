// Reads the cells, segments, points and links of a version-2 map.
#include "mapengine/version2/map_files2.h"

#include "base/files.h"
#include "mapengine/streets/geometry.h"

namespace {

constexpr size_t kMagicSize = 15;
constexpr size_t kRecordSize = 8;  // of ".idx" and of ".lnk"
constexpr int kMultipliers[] = {1, 100, 6000};
constexpr size_t kPlainPointSize = 4;
constexpr size_t kNumberedPointSize = 12;
constexpr int kCoarseBoxUnit = 256;

ByteReader RecordAt(const MapFile& file, size_t number) {
    return ByteReader(file.Bytes(), kMapHeaderSize + number * kRecordSize);
}

size_t CountRecords(const MapFile& file) {
    return RecordAt(file, 0).Remaining() / kRecordSize;
}

size_t FindFirstRecordAtLeast(const MapFile& file, uint64_t value) {
    return FirstRecordNotBelow(CountRecords(file), [&](size_t number) { return RecordAt(file, number).U32() < value; });
}

// Stored offsets count from 1.
int32_t Position(int cell, int offset, int multiplier) {
    return int32_t((int64_t{cell} * kMapCellSize + offset - 1) * multiplier);
}

}  // namespace

MapFile OpenMapFileOrCopyHere(const std::string& path) {
    const MapFile file = OpenMapFile(path);
    return file ? file : OpenMapFile(FileNamePart(path));
}

MapCellIndex::MapCellIndex(MapFile file) : file_(std::move(file)) {
    ByteReader reader(file_.Bytes());
    const bool ours = TextAt(reader.Bytes(kMagicSize), 0) == kMap2Magic;
    const uint8_t scaleCode = reader.U8();
    box_ = ReadMapBounds(reader);
    if (!ours || !reader.Ok() || scaleCode >= std::size(kMultipliers)) return;
    multiplier_ = kMultipliers[scaleCode];
    recordCount_ = CountRecords(file_);
}

MapCell MapCellIndex::Record(size_t number) const {
    ByteReader reader = RecordAt(file_, number);
    MapCell cell{reader.U32(), 0, reader.I16(), reader.I16()};
    cell.end = number + 1 < recordCount_ ? reader.U32() : UINT32_MAX;
    return cell;
}

std::optional<MapCell> MapCellIndex::CellOfSegment(uint32_t offset) const {
    const size_t behind = FindFirstRecordAtLeast(file_, uint64_t{offset} + 1);
    if (recordCount_ == 0 || behind == 0) return std::nullopt;
    const MapCell cell = Record(behind - 1);
    return BoundsOfCell(cell.latCell, cell.lonCell, multiplier_) ? std::optional(cell) : std::nullopt;
}

std::optional<MapCell> MapCellIndex::NextCell(size_t& number, const MapBounds& box) const {
    while (number < recordCount_) {
        const MapCell cell = Record(number++);
        const std::optional<MapBounds> bounds = BoundsOfCell(cell.latCell, cell.lonCell, multiplier_);
        if (bounds && BoxesOverlap(*bounds, box)) return cell;
    }
    return std::nullopt;
}

MapBounds MapSegment::Box(const MapCell& cell, int multiplier) const {
    const auto [north, south, east, west] = coarseBox;
    return {Position(cell.latCell, (north + 1) * kCoarseBoxUnit, multiplier),
            Position(cell.latCell, south * kCoarseBoxUnit, multiplier),
            Position(cell.lonCell, (east + 1) * kCoarseBoxUnit, multiplier),
            Position(cell.lonCell, west * kCoarseBoxUnit, multiplier)};
}

std::optional<MapSegment> ReadMapSegment(ByteSpan segments, size_t offset) {
    ByteReader reader(segments, offset);
    MapSegment segment;
    const uint32_t word = reader.U32();  // 26 bits key, 3 bits class, 2 bits kind, 1 bit for plain points
    segment.streetKey = word & 0x3FFFFFF;
    segment.kind = word >> 29 & 3;
    segment.numbered = word >> 31 == 0;
    segment.pointOffset = reader.U32();
    segment.cityCode = reader.U32();
    segment.pointCount = reader.U16();
    segment.coarseBox = {reader.U8(), reader.U8(), reader.U8(), reader.U8()};
    segment.stateCode = reader.U8();
    segment.style = (word >> 26 & 7) * 256 + reader.U8();
    if (!reader.Ok() || offset % kMapSegmentSize != 0) return std::nullopt;
    return segment;
}

void ReadSegmentPoints(ByteSpan pointFile, const MapSegment& segment, const MapCell& cell, int multiplier,
                       std::vector<SegmentPoint>& points) {
    points.clear();
    const size_t length = segment.pointCount * (segment.numbered ? kNumberedPointSize : kPlainPointSize);
    for (ByteReader reader(ByteReader(pointFile, segment.pointOffset).Bytes(length)); !reader.AtEnd();) {
        SegmentPoint& point = points.emplace_back();
        point.position = {Position(cell.latCell, reader.U16(), multiplier),
                          Position(cell.lonCell, reader.U16(), multiplier)};
        if (segment.numbered) point.numbers = {reader.U32(), reader.U32()};
    }
}

SegmentFiles::SegmentFiles(const std::string& basePath)
    : index(OpenMapFile(basePath + ".idx")),
      segments(OpenMapFile(basePath + ".cst")),
      points(OpenMapFile(basePath + ".ccr")) {}

void SegmentFiles::ForEachSegment(const MapBounds& box,
                                  const std::function<bool(const MapSegment&, const MapCell&)>& visit) const {
    for (size_t number = 0; const std::optional<MapCell> cell = index.NextCell(number, box);) {
        for (size_t offset = cell->offset; offset < cell->end; offset += kMapSegmentSize) {
            const std::optional<MapSegment> segment = ReadMapSegment(segments.Bytes(), offset);
            if (!segment) break;
            if (BoxesOverlap(segment->Box(*cell, index.Multiplier()), box) && visit(*segment, *cell)) return;
        }
    }
}

std::vector<LinkedSegment> ReadStreetSegments(const std::string& basePath, uint32_t streetKey) {
    const MapFile links = OpenMapFile(basePath + ".lnk"), segments = OpenMapFile(basePath + ".cst");
    std::vector<LinkedSegment> found;
    for (ByteReader reader = RecordAt(links, FindFirstRecordAtLeast(links, streetKey));;) {
        const uint32_t key = reader.U32(), offset = reader.U32();
        if (!reader.Ok() || key != streetKey) return found;
        if (const auto segment = ReadMapSegment(segments.Bytes(), offset)) found.push_back({offset, *segment});
    }
}

std::optional<MapCellBitmap> ReadMapIdxHeader(const std::string& basePath) {
    const MapCellIndex index(OpenMapFileOrCopyHere(basePath + ".idx"));
    std::optional<MapCellBitmap> bitmap = index.Multiplier() == 1 ? MakeCellBitmap(index.Box()) : std::nullopt;
    for (size_t number = 0; bitmap && number + 1 < index.RecordCount(); ++number) {
        const MapCell cell = index.Record(number);
        bitmap->SetCell(cell.latCell, cell.lonCell);
    }
    return bitmap;
}

bool PointInMapIdx(const std::string& basePath, int32_t lat, int32_t lon) {
    const MapCellIndex index(OpenMapFile(basePath + ".idx"));
    if (index.Multiplier() != 1 || !index.Box().Contains(lat, lon)) return false;
    const std::pair wanted(MapCellOf(lat), MapCellOf(lon));
    const auto cellAt = [&](size_t number) {
        return std::pair<int, int>(index.Record(number).latCell, index.Record(number).lonCell);
    };
    const size_t number = FirstRecordNotBelow(index.RecordCount(), [&](size_t at) { return cellAt(at) < wanted; });
    return number < index.RecordCount() && cellAt(number) == wanted;
}

std::optional<MapBounds> MapBoundsFromIdx(const std::string& basePath) {
    const MapCellIndex index(OpenMapFileOrCopyHere(basePath + ".idx"));
    return WidenByAreaLayer(index.Multiplier() != 0 ? std::optional(index.Box()) : std::nullopt, basePath);
}
