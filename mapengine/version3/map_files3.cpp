// Reads the index, the polylines and the cities of a version-3 map.
#include "mapengine/version3/map_files3.h"

#include "base/files.h"
#include "base/scan.h"
#include "mapengine/city_codes.h"
#include "mapengine/streets/geometry.h"

namespace {

constexpr size_t kMagicSize = 16;
constexpr size_t kIndexRecordSize = 25;
constexpr size_t kChunkOffsetField = 5;
constexpr uint32_t kChunkOffsetMask = (1u << 29) - 1;  // the three bits above belong to the style

ByteReader RecordAt(const MapFile& index, size_t number) {
    return ByteReader(index.Bytes(), kMapHeaderSize + number * kIndexRecordSize);
}

uint32_t ChunkOffset(const MapFile& index, size_t number) {
    return RecordAt(index, number).Skip(kChunkOffsetField).U32() & kChunkOffsetMask;
}

using CellNumbers = std::pair<int, int>;  // row and column, in the order of the index

CellNumbers CellAt(const MapFile& index, size_t number) {
    ByteReader reader = RecordAt(index, number);
    return {reader.I16(), reader.I16()};
}

// Two numbers of 20 bits, a byte of lengths and numbering, prefix, suffix.
HouseNumberBlock ReadHouseNumbers(ByteReader& reader) {
    const uint64_t numbers = reader.Unsigned(5);
    const uint8_t form = reader.U8();
    return {uint32_t(numbers & 0xFFFFF), uint32_t(numbers >> 20), uint8_t(form >> 6), AsText(reader.Bytes(form & 7)),
            AsText(reader.Bytes(form >> 3 & 7))};
}

}  // namespace

MapIndex::MapIndex(MapFile file) : file_(std::move(file)) {
    ByteReader reader(file_.Bytes());
    const bool ours = TextAt(reader.Bytes(kMagicSize), 0) == kMap3Magic;
    box_ = ReadMapBounds(reader);
    valid_ = ours && reader.Ok();
    if (valid_) chunkCount_ = std::max<size_t>(reader.Remaining() / kIndexRecordSize, 1) - 1;
}

MapIndexRecord MapIndex::Record(size_t number) const {
    ByteReader reader = RecordAt(file_, number);
    MapIndexRecord record;
    record.latCell = reader.I16();
    record.lonCell = reader.I16();
    const uint8_t styleLow = reader.U8();
    const uint32_t offsetAndStyle = reader.U32();
    record.style = (offsetAndStyle >> 29) * 256 + styleLow;
    record.offset = offsetAndStyle & kChunkOffsetMask;
    record.end = ChunkOffset(file_, number + 1);
    record.cities = {reader.U32(), reader.U32()};
    record.postalCodes = {reader.U32(), reader.U32()};
    return record;
}

std::optional<MapIndexRecord> MapIndex::FindIndexRecordForOffset(uint32_t offset) const {
    if (chunkCount_ == 0) return std::nullopt;
    const size_t behind = FirstRecordNotBelow(chunkCount_, [&](size_t at) { return ChunkOffset(file_, at) <= offset; });
    return Record(std::max<size_t>(behind, 1) - 1);
}

// Two records must agree before any are passed over, so that a damaged one does not hide the rest.
std::optional<MapIndexRecord> MapIndex::NextIndexRecord(size_t& number, const MapBounds& box) const {
    const int firstRow = MapCellOf(int64_t{box.south} - 1), lastRow = MapCellOf(box.north);
    const bool wraps = box.west > box.east;
    const int firstColumn = wraps ? INT16_MIN : MapCellOf(int64_t{box.west} - 1);
    const int lastColumn = wraps ? INT16_MAX : MapCellOf(box.east);
    while (number < chunkCount_) {
        const CellNumbers cell = CellAt(file_, number++);
        const std::optional<MapBounds> bounds = BoundsOfCell(cell.first, cell.second);
        if (bounds && BoxesOverlap(*bounds, box)) return Record(number - 1);

        const auto [row, column] = std::min(cell, CellAt(file_, number));
        if (row > lastRow) break;
        const CellNumbers wanted{std::max(row + (column > lastColumn), firstRow), firstColumn};
        if (wanted <= CellNumbers{row, column}) continue;
        number += FirstRecordNotBelow(chunkCount_ - number, [&, from = number](size_t at) {
            return CellAt(file_, from + at) < wanted && (at == 0 || CellAt(file_, from + at - 1) < wanted);
        });
    }
    return std::nullopt;
}

StreetPartReader::StreetPartReader(ByteSpan streets, const MapIndexRecord& chunk, uint32_t offset) {
    const std::optional<MapBounds> cell = BoundsOfCell(chunk.latCell, chunk.lonCell);
    if (!cell || offset < chunk.offset) return;
    reader_ = ByteReader(streets.first(std::min<size_t>(chunk.end, streets.size())), offset);
    corner_ = {cell->south, cell->west};
}

GeoPoint StreetPartReader::ReadAbsolutePoint() {
    return {corner_.lat + reader_.U16(), corner_.lon + reader_.U16()};
}

bool StreetPartReader::Next(StreetPart& part) {
    part.startsPolyline = partsLeft_ == 0;
    if (part.startsPolyline) {
        header_ = reader_.U32();  // 24 bits name offset, 6 bits parts less one, 2 bits kind
        partsLeft_ = (header_ >> 24 & 63) + 1;
        position_ = ReadAbsolutePoint();
    }
    --partsLeft_;
    part.nameOffset = header_ & 0xFFFFFF;
    part.kind = header_ >> 30;

    const uint8_t flags = reader_.U8();
    part.pointCount = (flags & kPartCountMask) + 2;
    part.pointStore[0] = position_;
    part.box = {position_.lat, position_.lat, position_.lon, position_.lon};
    for (size_t i = 1; i < part.pointCount; ++i) {
        position_ = flags & kPartShortForm ? GeoPoint{position_.lat + reader_.I8(), position_.lon + reader_.I8()}
                                           : ReadAbsolutePoint();
        part.pointStore[i] = position_;
        part.box.Widen(position_);
    }
    for (int side : {kLeftSide, kRightSide}) {
        part.sides[side].reset();
        if (flags & kPartHasNumbers[side]) part.sides[side] = ReadHouseNumbers(reader_);
    }
    return reader_.Ok();
}

std::vector<StreetPart> ReadStreetPolyline(ByteSpan streets, const MapIndexRecord& chunk, uint32_t offset) {
    std::vector<StreetPart> parts;
    StreetPartReader reader(streets, chunk, offset);
    for (StreetPart part; (parts.empty() || reader.InsidePolyline()) && reader.Next(part);) parts.push_back(part);
    return parts;
}

std::optional<MapCellBitmap> ReadMapIndexHeader(const std::string& basePath) {
    const MapIndex index(OpenMapFile(basePath + ".index"));
    std::optional<MapCellBitmap> bitmap = index.Valid() ? MakeCellBitmap(index.Box()) : std::nullopt;
    for (size_t number = 0; bitmap && number < index.ChunkCount(); ++number) {
        const MapIndexRecord chunk = index.Record(number);
        bitmap->SetCell(chunk.latCell, chunk.lonCell);
    }
    return bitmap;
}

bool PointInMapIndex(const std::string& basePath, int32_t lat, int32_t lon) {
    const MapIndex index(OpenMapFile(basePath + ".index"));
    if (!index.Box().Contains(lat, lon)) return false;
    for (size_t number = 0; const auto chunk = index.NextIndexRecord(number, {lat, lat, lon, lon});) {
        if (chunk->latCell == MapCellOf(lat) && chunk->lonCell == MapCellOf(lon)) return true;
    }
    return false;
}

std::optional<MapBounds> MapBoundsFromBnd(const std::string& basePath) {
    const MapIndex index(OpenMapFile(basePath + ".index"));
    return WidenByAreaLayer(index.Valid() ? std::optional(index.Box()) : std::nullopt, basePath);
}

MapFile OpenCityFile(const std::string& basePath) {
    return OpenMapFile(CityFilePath(basePath, FileNamePart(basePath)));
}

std::string LookupCityName(const std::string& basePath, uint32_t cityCode) {
    return cityCode == 0 ? "" : FindCityName(OpenCityFile(basePath).Bytes(), cityCode);
}

std::string FormatPostalCode(uint32_t postalCode) {
    if (postalCode == 0) return "";
    if (postalCode < kPostalLetters) return Format("%05u", postalCode);
    const char letters[] = {char(postalCode), char(postalCode >> 8), char(postalCode >> 16), 0};
    return letters;
}
