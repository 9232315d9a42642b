// What is said to MS Access and to icon servers about icons, and how their answers are read.
#include "mapobjects/tables/icon_sources.h"

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapengine/city_codes.h"
#include "mapengine/draw/symbol_library.h"
#include "mapobjects/objects/client_objects.h"
#include "mapobjects/objects/document.h"
#include "mapobjects/tables/conversation.h"
#include "model/language.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/street_finder.h"

namespace {

constexpr int kNoNearestText = 720;
constexpr char kUnplaced[] = "(IsNull(lat) or IsNull(lon))";

std::vector<AnswerRow> Ask(const ObjectTable& table, const std::string& sql, const std::string& request) {
    return RowsOfAnswer(AskTable(gIconTables, table, sql, request));
}

std::optional<GeoPoint> PointIn(const AnswerRow& row, size_t field) {
    return field + 1 < row.size() ? PlaceOfDms(NumberIn(row, field), NumberIn(row, field + 1)) : std::nullopt;
}

// Rows of name, symbol, colour, latitude, longitude; one without a name has that of the row before it.
std::vector<IconRow> IconsInRange(const ObjectTable& table, const MapBounds& box) {
    const double south = LatitudeToDms(box.south), north = LatitudeToDms(box.north);
    const double west = LongitudeToDms(box.west), east = LongitudeToDms(box.east);
    const std::string sql =
        Format("select name, shape, color, lat, lon from %s where (lat >= %.2lf) and (lat <= %.2lf) and ", table.table,
               south, north) +
        Format(west > east ? "((lon >= %.2lf) or (lon <= %.2lf))" : "(lon >= %.2lf) and (lon <= %.2lf)", west, east);
    std::vector<IconRow> icons;
    std::string name;
    for (const AnswerRow& row : Ask(table, sql, Format("RANGE %.2lf,%.2lf,%.2lf,%.2lf", south, west, north, east))) {
        if (!row[0].empty()) name = row[0];
        if (const auto point = PointIn(row, 3))
            icons.push_back({table.Name(), name, IntegerIn(row, 1), COLORREF(IntegerIn(row, 2)), *point});
    }
    return icons;
}

// Rows of latitude, longitude, symbol, colour.
std::vector<IconRow> IconsNamed(const std::string& source, const std::string& name, const char* condition,
                                const char* request) {
    const auto table = gIconTables.CopyOf(source);
    if (!table) return {};
    const std::string sql =
        Format("select lat, lon, shape, color from %s where ", table->table) + Format(condition, SqlText(name));
    std::vector<IconRow> icons;
    for (const AnswerRow& row : Ask(*table, sql, Format(request, name)))
        icons.push_back(
            {source, name, IntegerIn(row, 2), COLORREF(IntegerIn(row, 3)), PointIn(row, 0).value_or(GeoPoint{})});
    return icons;
}

void DrawIconRows(HDC dc, const std::vector<IconRow>& icons, bool withNames) {
    if (gSymbolBitmaps.empty()) return;
    const ScopedObject font(dc, CreateObjectFont());
    for (const IconRow& icon : icons)
        DrawPointObject(dc, icon.position, icon.colour & 0xFFFFFF, icon.symbol, withNames ? icon.name : "");
}

// The format takes name, symbol, colour, latitude and longitude.
std::string WithValues(const char* format, const std::string& name, const IconRow& row) {
    return Format(format, name, row.symbol, row.colour, LatitudeToDms(row.position.lat),
                  LongitudeToDms(row.position.lon));
}

std::string ServerLine(const IconRow& row) {
    return WithValues("%s,%d,%ld,%.2lf,%.2lf", ServerText(row.name), row);
}

// A position that is missing equals no number.
std::string Condition(const IconRow& row) {
    if (row.position == GeoPoint{}) return Format("(name = '%s') and %s", SqlText(row.name), kUnplaced);
    return WithValues("(name = '%s') and (shape = %d) and (color = %ld) and (lat = %.2lf) and (lon = %.2lf)",
                      SqlText(row.name), row);
}

std::string StateOf(const PointAddressRecord& street) {
    return street.stateCode ? StateAbbreviation(street.stateCode) : FileNamePart(gVectorMapList[street.map].path);
}

// The format takes house number, street, city and state.
std::string WithAddress(const char* format, const PointAddressRecord& street) {
    return Format(format, street.houseNumber, SqlText(street.street), SqlText(street.CityOrSecond()),
                  SqlText(StateOf(street)));
}

}  // namespace

void LoadIconsInView(HDC dc, const RECT& update) {
    DrawClientObjects(dc, update);
    for (const ObjectTable& table : std::vector(gIconTables.tables))
        if (table.shown) DrawIconRows(dc, IconsInRange(table, BoxToDraw(update)), table.namesShown);
}

std::vector<IconRow> LoadIconsInRange(const MapBounds& box) {
    std::vector<IconRow> icons = ListClientObjectsInRange(box);
    for (const ObjectTable& table : std::vector(gIconTables.tables))
        std::ranges::copy(IconsInRange(table, box), std::back_inserter(icons));
    return icons;
}

std::vector<std::string> ListIconNames(const std::string& source) {
    if (IsLocalSource(source)) return ListClientObjectNames();
    const auto table = gIconTables.CopyOf(source);
    if (!table) return {};
    return AskNames(gIconTables, *table,
                    Format("select distinct name from %s where (lat <> 0) and (lon <> 0)", table->table), "NAMES");
}

std::vector<IconRow> LoadIconsByName(const std::string& source, const std::string& name) {
    if (IsLocalSource(source)) return FindClientObjectsByName(name);
    return IconsNamed(source, name, "(name = '%s') and (lat <> 0) and (lon <> 0)", "BYNAME %s");
}

std::optional<GeoPoint> FindNearestIcon(const std::string& source) {
    if (IsLocalSource(source)) return FindNearestClientObject();
    if (const auto table = gIconTables.CopyOf(source); table && !table->IsAccess()) {
        const auto rows =
            Ask(*table, "", Format("NEAREST %.2lf,%.2lf", LatitudeToDms(gMapCentreLat), LongitudeToDms(gMapCentreLon)));
        if (const auto point = rows.empty() ? std::nullopt : PointIn(rows[0], 0)) return point;
    }
    MessageBox(gMainWindow, LoadResString(kNoNearestText), gWindowTitleBase, MB_ICONEXCLAMATION);
    return std::nullopt;
}

std::vector<std::string> ListIconsWithoutPosition(const std::string& source) {
    const auto table = gIconTables.CopyOf(source);
    if (!table) return {};
    return AskNames(gIconTables, *table, Format("select name from %s where IsNull(lat) or IsNull(lon)", table->table),
                    "EMPTIES");
}

std::optional<IconRow> FindIconsWithoutPosition(const std::string& source, const std::string& name) {
    std::vector<IconRow> icons = IconsNamed(source, name, "(IsNull(lat) or IsNull(lon)) and (name = '%s')", "EMPTY %s");
    if (icons.empty()) return std::nullopt;
    if (!icons[0].IsPlaced() && gIconTables.Find(source) && gIconTables.Find(source)->IsAccess())
        icons[0].position = {};
    return icons[0];
}

bool InsertIconInAccess(const IconRow& row) {
    if (IsLocalSource(row.source)) return InsertClientObject(row);
    const auto table = gIconTables.CopyOf(row.source);
    if (!table) return false;
    const auto street = FindNearestStreet(row.position.lat, row.position.lon);
    if (!table->IsAccess()) {
        const std::string address = !street
                                        ? ",,,,"
                                        : Format(",%s%ld%s,%s,%s,%s", ServerText(street->prefix), street->houseNumber,
                                                 ServerText(street->suffix), ServerText(street->street),
                                                 ServerText(street->CityOrSecond()), ServerText(StateOf(*street)));
        return PokeAtServer(gIconTables, *table, "ADD", ServerLine(row) + address);
    }
    const std::string statement = Format("INSERT INTO %s (name, shape, color, lat, lon%s) VALUES (%s%s)", table->table,
                                         street ? ", building, street, city, state" : "",
                                         WithValues("'%s', %d, %ld, %.2lf, %.2lf", SqlText(row.name), row),
                                         street ? WithAddress(", %ld, '%s', '%s', '%s'", *street) : "");
    return ChangeInAccess(*table, {QuotedRunSql(statement)});
}

bool UpdateIconInAccess(const IconRow& oldRow, const IconRow& newRow) {
    if (IsLocalSource(oldRow.source)) return UpdateClientObject(oldRow, newRow);
    const auto table = gIconTables.CopyOf(oldRow.source);
    if (!table) return false;
    if (!table->IsAccess())
        return PokeAtServer(gIconTables, *table, "REPLACE", ServerLine(oldRow) + ';' + ServerLine(newRow));
    const auto update = [&](const std::string& values, const IconRow& row) {
        return QuotedRunSql(Format("UPDATE %s SET %s WHERE %s", table->table, values, Condition(row)));
    };
    std::vector commands{update(
        WithValues("name = '%s', shape = %d, color = %ld, lat = %.2lf, lon = %.2lf", SqlText(newRow.name), newRow),
        oldRow)};
    if (const auto street = FindNearestStreet(newRow.position.lat, newRow.position.lon))
        commands.push_back(
            update(WithAddress("building = %ld, street = '%s', city = '%s', state = '%s'", *street), newRow));
    return ChangeInAccess(*table, commands);
}

bool DeleteIconInAccess(const IconRow& row) {
    if (IsLocalSource(row.source)) return DeleteClientObject(row);
    const auto table = gIconTables.CopyOf(row.source);
    if (!table) return false;
    if (!table->IsAccess()) return ExecuteAtServer(gIconTables, *table, "DELETE FULL " + ServerLine(row));
    return ChangeInAccess(*table, {BareRunSql(Format("DELETE * FROM %s where %s", table->table, Condition(row)))});
}

void LocateIconInAccess(const IconRow& row) {
    if (IsLocalSource(row.source))
        AskOpenObjectDocument(row.name);
    else if (const auto table = gIconTables.CopyOf(row.source))
        LocateInTable(gIconTables, *table, Condition(row), "LOCATE FULL " + ServerLine(row));
}
