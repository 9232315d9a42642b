// Keeps, finds and draws the shapes of the object document.
#include "mapobjects/objects/shape_records.h"

#include "mapobjects/map_places.h"
#include "mapobjects/objects/shape_drawing.h"
#include "mapobjects/objects/shape_hits.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kNotOpenText = 548;
constexpr uint32_t kColourBits = 0xFFFFFF;

uint32_t ColourWordOf(const ShapeRow& row) {
    return uint32_t(row.pattern) << 24 | (row.colour & kColourBits);
}

ShapeRow RowOf(const ShapeRecord& record) {
    std::vector<GeoPoint> points = ReadRecordPoints(gShapeRecords.data, record);
    if (!std::ranges::all_of(points, IsOnEarth)) points.clear();
    return {gObjectFileName,
            FieldText(record.name),
            record.kind,
            int(record.colourWord >> 24),
            record.colourWord & kColourBits,
            std::move(points),
            record.Box(),
            record.attribute};
}

int IndexOf(const ShapeRow& row) {
    const auto& records = gShapeRecords.Records();
    const auto last = std::find_if(records.rbegin(), records.rend(), [&](const ShapeRecord& record) {
        return record.Box() == row.box && record.kind == row.kind && record.colourWord == ColourWordOf(row) &&
               FieldText(record.name) == row.name;
    });
    return int(records.rend() - last) - 1;
}

// Of shapes that were deleted or changed.
void FreeUnusedPoints() {
    std::set<uint32_t> used;
    for (const ShapeRecord& record : gShapeRecords.Records()) used.insert(uint32_t{record.dataPosition});
    FreeDataBlocksExcept(gShapeRecords.data, used);
}

// Index -1 appends.
bool Store(int index, const ShapeRow& row) {
    ShapeRecord record{{}, ColourWordOf(row), row.kind, row.attribute};
    SetFieldText(record.name, row.name);
    return std::ranges::all_of(row.points, IsOnEarth) && gShapeRecords.Change([&](auto& table) {
        if (gShapeRecords.MayReuseBlocks()) FreeUnusedPoints();
        if (!StoreRecordPoints(gShapeRecords.data, record, row.points)) return false;
        (index < 0 ? table.emplace_back() : table[index]) = record;
        return true;
    });
}

}  // namespace

bool ShapeRecord::IsSound(i64 dataSize) const {
    return IsOnEarth({north, east}) && IsOnEarth({south, west}) &&
           dataPosition + i64{pointCount} * i64{sizeof(GeoPoint)} <= dataSize;
}

void OpenSegmentDb() {
    if (!gObjectFilePath.empty()) gShapeRecords.Open();
}

bool SaveSegmentDb() {
    return gShapeRecords.Save();
}

bool InsertShapeRecord(const ShapeRow& row) {
    if (gShapeRecords.IsOpen()) return Store(-1, row);
    MessageBox(gMainWindow, LoadResString(kNotOpenText), "");
    return false;
}

bool UpdateShapeRecord(const ShapeRow& oldRow, const ShapeRow& newRow) {
    const int index = IndexOf(oldRow);
    return index >= 0 && Store(index, newRow);
}

bool DeleteShapeRecord(const ShapeRow& row) {
    return gShapeRecords.Delete(IndexOf(row));
}

std::vector<std::string> ListShapeRecordNames() {
    return gShapeRecords.Names();
}

std::vector<ShapeRow> FindShapesByName(const std::string& name) {
    std::vector<ShapeRow> rows;
    for (const ShapeRecord& record : gShapeRecords.Records())
        if (EqualsNoCase(FieldText(record.name), name)) rows.push_back(RowOf(record));
    return rows;
}

// A level or upright line has a box without width, so the search reaches as far as a line is hit from.
std::vector<ShapeRow> FindShapesAt(GeoPoint point) {
    constexpr int kReachPixels = 6;
    constexpr double kLeastReachMetres = 3;
    const double reach = PixelsToMetres(gMainView, gViewWidth, gViewHeight, kReachPixels);
    const MapBounds around = BoxAround(point, std::max(reach, kLeastReachMetres));
    std::vector<ShapeRow> rows;
    for (const ShapeRecord& record : gShapeRecords.Records()) {
        if (!BoxesOverlap(record.Box(), around)) continue;
        if (ShapeRow row = RowOf(record); HitTestShape(point.lat, point.lon, row.kind, row.points)) rows.push_back(row);
    }
    return rows;
}

std::optional<GeoPoint> FindNearestShape() {
    const auto& records = gShapeRecords.Records();
    const auto nearest = std::ranges::min_element(records, {}, [](const ShapeRecord& record) {
        const GeoPoint middle = MiddleOfBox(record.Box());
        return TruncateInt(GeoDistance(gMapCentreLat, gMapCentreLon, middle.lat, middle.lon));
    });
    if (nearest == records.end()) return std::nullopt;
    return MiddleOfBox(nearest->Box());
}

void DrawShape(HDC dc, const ShapeRow& shape) {
    std::vector<POINT> pixels;
    for (const GeoPoint point : shape.points) pixels.push_back(MapPixelOf(point.lat, point.lon));
    DrawSymbol(dc, shape.name, shape.kind, shape.colour, shape.pattern, pixels);
}

void DrawShapes(HDC dc, const RECT& update) {
    if (!gShapesShown) return;
    const MapBounds box = BoxToDraw(update);
    for (const ShapeRecord& record : gShapeRecords.Records())
        if (BoxesOverlap(record.Box(), box)) DrawShape(dc, RowOf(record));
}

void ToggleShapesShown() {
    gShapesShown = !gShapesShown;
    RedrawMap();
}
