// What is said to MS Access and to shape servers about shapes, and how their answers are read.
#include "mapobjects/tables/shape_sources.h"

#include <cctype>
#include <span>

#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapobjects/map_places.h"
#include "mapobjects/objects/document.h"
#include "mapobjects/objects/shape_hits.h"
#include "mapobjects/objects/shape_records.h"
#include "mapobjects/tables/conversation.h"
#include "shell/view/map_sets.h"

namespace {

constexpr size_t kMaxLabel = 31;
constexpr size_t kPointsPerCommand = 6;  // MS Access takes 255 characters
constexpr char kUnplaced[] = "IsNull(south) or IsNull(west) or IsNull(north) or IsNull(east)";
constexpr char kPlaced[] =
    "not IsNull(south) and not IsNull(west) and not IsNull(north) and not IsNull(east) and not IsNull(coords)";

// What it last answered is out of date.
std::optional<ObjectTable> TableToChange(const std::string& source) {
    if (ObjectTable* table = gShapeTables.Find(source)) table->viewAnswer.reset();
    return gShapeTables.CopyOf(source);
}

// The fields from `first` on are "latitude:longitude".
std::vector<GeoPoint> PointsIn(const AnswerRow& row, size_t first) {
    std::vector<GeoPoint> points;
    for (size_t field = first; field < row.size(); ++field) {
        double lat = 0, lon = 0;
        if (Scan(row[field], "%lf:%lf", lat, lon) != 2) continue;
        if (const auto point = PlaceOfDms(lat, lon)) points.push_back(*point);
    }
    return points;
}

// Takes south, west, north and east out of the row. A corner may also be one field, "south:west".
MapBounds TakeBox(AnswerRow& row, size_t first) {
    GeoPoint corners[2];
    for (GeoPoint& corner : corners) {
        if (first >= row.size()) break;
        double lat = NumberIn(row, first), lon = NumberIn(row, first + 1);
        const size_t fields = Scan(row[first], "%lf:%lf", lat, lon) == 2 ? 1 : 2;
        corner = PlaceOfDms(lat, lon).value_or(GeoPoint{});
        row.erase(row.begin() + first, row.begin() + std::min(first + fields, row.size()));
    }
    return {corners[1].lat, corners[0].lat, corners[1].lon, corners[0].lon};
}

// Name, kind, pattern, colour, points.
ShapeRow ShapeOf(const ObjectTable& table, const AnswerRow& row) {
    const char kind = row.size() > 1 ? char(std::toupper(uint8_t(row[1].c_str()[0]))) : '\0';
    return {table.Name(), row[0], kind, IntegerIn(row, 2), COLORREF(IntegerIn(row, 3)), PointsIn(row, 4)};
}

std::string SelectInBox(const char* columns, const ObjectTable& table, const MapBounds& box) {
    const double west = LongitudeToDms(box.west), east = LongitudeToDms(box.east);
    return Format("select %s from %s where (north >= %.2lf) and (south <= %.2lf) and ", columns, table.table,
                  LatitudeToDms(box.south), LatitudeToDms(box.north)) +
           Format(west > east ? "((east >= %.2lf) or (west <= %.2lf))" : "(east >= %.2lf) and (west <= %.2lf)", west,
                  east);
}

// The format takes south, west, north and east.
std::string WithBox(const char* format, const MapBounds& box) {
    return Format(format, LatitudeToDms(box.south), LongitudeToDms(box.west), LatitudeToDms(box.north),
                  LongitudeToDms(box.east));
}

std::string ViewAnswerOf(const ObjectTable& table) {
    if (table.viewAnswer) return *table.viewAnswer;
    const MapBounds view = MainViewBox();
    const std::string answer =
        AskTable(gShapeTables, table, SelectInBox("name, shape, pattern, color, coords", table, view),
                 WithBox("RANGE %.2lf,%.2lf,%.2lf,%.2lf", view));
    if (ObjectTable* entry = gShapeTables.Find(table.Name())) entry->viewAnswer = answer;
    return answer;
}

void DrawShapeRows(HDC dc, const ObjectTable& table, const std::string& answer) {
    for (const AnswerRow& row : RowsOfAnswer(answer)) {
        ShapeRow shape = ShapeOf(table, row);
        shape.name = shape.name.substr(0, kMaxLabel);
        shape.colour &= 0xFFFFFF;
        shape.pattern &= UINT8_MAX;
        DrawShape(dc, shape);
    }
}

// Rows of the box, pattern, colour and perhaps points.
std::vector<ShapeRow> ShapesNamed(const ObjectTable& table, const std::string& name, const std::string& sql,
                                  const char* request) {
    std::vector<ShapeRow> shapes;
    for (AnswerRow& row : RowsOfAnswer(AskTable(gShapeTables, table, sql, Format(request, name)))) {
        const MapBounds box = TakeBox(row, 0);
        const std::vector<GeoPoint> points = PointsIn(row, 2);
        shapes.push_back({table.Name(), name, points.size() > 2 ? 'P' : 'R', IntegerIn(row, 0),
                          COLORREF(IntegerIn(row, 1)), points, box});
    }
    return shapes;
}

std::string CoordinatesText(std::span<const GeoPoint> points) {
    std::string text;
    for (const GeoPoint point : points)
        text += Format("%s%.2lf:%.2lf", text.empty() ? "" : ",", LatitudeToDms(point.lat), LongitudeToDms(point.lon));
    return text;
}

std::string ServerLine(const ShapeRow& row) {
    return Format("%s,%c,%d,%ld,", ServerText(row.name), row.kind, row.pattern, row.colour) +
           WithBox("%.2lf,%.2lf,%.2lf,%.2lf", row.box);
}

std::string ServerLineWithPoints(const ShapeRow& row) {
    return ServerLine(row) + ',' + CoordinatesText(row.points);
}

std::string PlaceCondition(const ShapeRow& row) {
    return Format("(color = %ld) and ", row.colour) +
           WithBox("(south = %.2lf) and (west = %.2lf) and (north = %.2lf) and (east = %.2lf)", row.box) +
           Format(" and (Len(coords) = %u)", CoordinatesText(row.points).size());
}

std::string Condition(const ShapeRow& row) {
    if (row.box == MapBounds{}) return Format("(name = '%s') and (%s or IsNull(coords))", SqlText(row.name), kUnplaced);
    return Format("(name = '%s') and (shape = '%c') and (pattern = %d) and ", SqlText(row.name), row.kind,
                  row.pattern) +
           PlaceCondition(row);
}

// The commands are followed by those that give the marked row its points.
bool ChangeWithPoints(const ObjectTable& table, std::vector<std::string> commands, std::span<const GeoPoint> points) {
    for (size_t first = 0; first < points.size(); first += kPointsPerCommand) {
        const std::string piece =
            CoordinatesText(points.subspan(first, std::min(kPointsPerCommand, points.size() - first)));
        commands.push_back(QuotedRunSql(
            Format("UPDATE %s SET coords = %s%s' WHERE (mark = Yes)", table.table, first ? "coords+'," : "'", piece)));
    }
    return ChangeInAccess(table, commands);
}

}  // namespace

void LoadShapesInView(HDC dc, const RECT& update) {
    DrawShapes(dc, update);
    for (const ObjectTable& table : std::vector(gShapeTables.tables))
        if (table.shown) DrawShapeRows(dc, table, ViewAnswerOf(table));
}

std::vector<ShapeRow> QueryShapesAt(GeoPoint point) {
    std::vector<ShapeRow> shapes = FindShapesAt(point);
    for (const ObjectTable& table : std::vector(gShapeTables.tables)) {
        const std::string sql =
            SelectInBox("name, south, west, north, east, shape, pattern, color, coords", table, BoxOfPoint(point));
        const std::string request = Format("AT %.2lf,%.2lf", LatitudeToDms(point.lat), LongitudeToDms(point.lon));
        for (AnswerRow& row : RowsOfAnswer(AskTable(gShapeTables, table, sql, request))) {
            const MapBounds box = TakeBox(row, 1);
            ShapeRow shape = ShapeOf(table, row);
            shape.box = box;
            if (HitTestShape(point.lat, point.lon, shape.kind, shape.points)) shapes.push_back(shape);
        }
    }
    return shapes;
}

std::vector<std::string> ListShapeNames(const std::string& source) {
    if (IsLocalSource(source)) return ListShapeRecordNames();
    const auto table = gShapeTables.CopyOf(source);
    if (!table) return {};
    return AskNames(gShapeTables, *table, Format("select distinct name from %s where %s", table->table, kPlaced),
                    "NAMES");
}

std::vector<ShapeRow> LoadShapesByName(const std::string& source, const std::string& name) {
    if (IsLocalSource(source)) return FindShapesByName(name);
    const auto table = gShapeTables.CopyOf(source);
    if (!table) return {};
    const std::string sql = Format("select south, west, north, east, pattern, color from %s where (name = '%s') and %s",
                                   table->table, SqlText(name), kPlaced);
    return ShapesNamed(*table, name, sql, "BYNAME %s");
}

std::vector<std::string> ListShapesWithoutPosition(const std::string& source) {
    const auto table = gShapeTables.CopyOf(source);
    if (!table) return {};
    return AskNames(gShapeTables, *table, Format("select name from %s where %s", table->table, kUnplaced), "EMPTIES");
}

std::optional<ShapeRow> FindShapesWithoutPosition(const std::string& source, const std::string& name) {
    const auto table = gShapeTables.CopyOf(source);
    if (!table) return std::nullopt;
    const std::string sql =
        Format("select south, west, north, east, pattern, color, coords from %s where (%s) and (name = '%s')",
               table->table, kUnplaced, SqlText(name));
    std::vector<ShapeRow> shapes = ShapesNamed(*table, name, sql, "EMPTY %s");
    if (shapes.empty()) return std::nullopt;
    shapes[0].box = {};
    return shapes[0];
}

// A row that is still marked from before would get the new points too.
bool InsertShapeInAccess(const ShapeRow& row) {
    if (IsLocalSource(row.source)) return InsertShapeRecord(row);
    const auto table = TableToChange(row.source);
    if (!table) return false;
    if (!table->IsAccess()) return PokeAtServer(gShapeTables, *table, "ADD", ServerLineWithPoints(row));
    const std::string insert = Format(
        "INSERT INTO %s (name, shape, pattern, color, south, west, north, east, mark) VALUES ('%s','%c', %d, %ld, %s, "
        "'Yes')",
        table->table, SqlText(row.name), row.kind, row.pattern, row.colour,
        WithBox("%.2lf, %.2lf, %.2lf, %.2lf", row.box));
    return ChangeWithPoints(*table, {MarkCommands(*table, "")[0], QuotedRunSql(insert)}, row.points);
}

bool UpdateShapeInAccess(const ShapeRow& oldRow, const ShapeRow& newRow) {
    if (IsLocalSource(oldRow.source)) return UpdateShapeRecord(oldRow, newRow);
    const auto table = TableToChange(oldRow.source);
    if (!table) return false;
    if (!table->IsAccess())
        return PokeAtServer(gShapeTables, *table, "REPLACE", ServerLine(oldRow) + ';' + ServerLineWithPoints(newRow));
    std::vector<std::string> commands = MarkCommands(*table, Condition(oldRow));
    commands.push_back(QuotedRunSql(
        Format("UPDATE %s SET name = '%s',  shape = '%c', pattern = %d, color = %ld, %s WHERE (mark = Yes)",
               table->table, SqlText(newRow.name), newRow.kind, newRow.pattern, newRow.colour,
               WithBox("south = %.2lf, west = %.2lf, north = %.2lf,  east = %.2lf", newRow.box))));
    return ChangeWithPoints(*table, commands, newRow.points);
}

bool DeleteShapeInAccess(const ShapeRow& row) {
    if (IsLocalSource(row.source)) return DeleteShapeRecord(row);
    const auto table = TableToChange(row.source);
    if (!table) return false;
    if (!table->IsAccess()) return ExecuteAtServer(gShapeTables, *table, "DELETE FULL " + ServerLine(row));
    const std::string statement =
        Format("DELETE * FROM %s WHERE (name = '%s') and (pattern = %d) and (shape = '%c') and %s", table->table,
               SqlText(row.name), row.pattern, row.kind, PlaceCondition(row));
    return ChangeInAccess(*table, {BareRunSql(statement)});
}

bool LocateShapeInAccess(const ShapeRow& row) {
    if (IsLocalSource(row.source)) return AskOpenObjectDocument(row.name);
    const auto table = gShapeTables.CopyOf(row.source);
    return table && LocateInTable(gShapeTables, *table, Condition(row), "LOCATE FULL " + ServerLine(row));
}
