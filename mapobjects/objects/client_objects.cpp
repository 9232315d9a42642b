// Keeps, finds and draws the icons of the object document.
#include "mapobjects/objects/client_objects.h"

#include <utility>

#include "base/files.h"
#include "base/geo/angles.h"
#include "base/scan.h"
#include "mapengine/draw/colours.h"
#include "mapobjects/places/location_text.h"
#include "mapobjects/symbols/track_symbols.h"
#include "model/language.h"
#include "model/lifetime.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/view/main_map.h"
#include "shell/view/operator_notes.h"

namespace {

std::vector<IconRow> gEarlyFlags;  // drivers have asked for them while the database was closed
const BelongsToOperator kOwner{gClientObjectsShown, gObjectNamesShown, gEarlyFlags};

constexpr int kNoDocumentText = 500, kCannotExportText = 676;
constexpr int kFlagSymbol = 19, kLabelHeight = -10;
constexpr uint32_t kColourBits = 0xFFFFFF;

bool IsTextDocument() {
    return HasExtension(gObjectFilePath, ".itx");
}

ClientObjectRecord RecordOf(const IconRow& row) {
    return MakeClientObject(row.position, row.colour, row.symbol, row.name);
}

IconRow RowOf(const ClientObjectRecord& record) {
    return {gObjectFileName, FieldText(record.name), int(record.colourWord >> 24), record.colourWord & kColourBits,
            GeoPoint{record.latitude, record.longitude}};
}

int IndexOf(const IconRow& row) {
    const uint32_t colourWord = RecordOf(row).colourWord;
    return LastRecordIn(gClientObjects.Records(), BoxOfPoint(row.position), [&](const ClientObjectRecord& record) {
        return record.colourWord == colourWord && FieldText(record.name) == row.name;
    });
}

// Index -1 replaces none.
bool Replace(int index, const IconRow& row) {
    return IsOnEarth(row.position) && gClientObjects.Change([&](auto& table) {
        DeleteRecord(table, index);
        InsertRecordSorted(table, RecordOf(row));
        return true;
    });
}

bool ExportClientObjectsAsText() {
    std::string text;
    for (const ClientObjectRecord& record : gClientObjects.Records()) {
        const IconRow row = RowOf(record);
        const auto [lat, lon] = row.position;
        text += Format("\"%s\",%.2lf,%.2lf,%s,%d,(%d:%d:%d)\r", row.name, LatitudeToDms(lat), LongitudeToDms(lon),
                       DescribeLocationShort(lat, lon, LocationForm::PassedOn), row.symbol, GetRValue(row.colour),
                       GetGValue(row.colour), GetBValue(row.colour));
    }
    if (ReplaceFile(gObjectFilePath, text)) return true;
    PostMainWindowText(LoadResString(kCannotExportText), MB_ICONERROR);
    return false;
}

}  // namespace

ClientObjectRecord MakeClientObject(GeoPoint position, COLORREF colour, int symbol, const std::string& name) {
    ClientObjectRecord record{position.lat, position.lon, uint32_t(symbol) << 24 | (colour & kColourBits)};
    SetFieldText(record.name, name);
    return record;
}

void OpenClientObjectDb() {
    gClientObjects.Close();
    if (gObjectFilePath.empty())
        PostIncomingMessage(LoadResString(kNoDocumentText), kTransientMessage);
    else if (IsTextDocument())
        PostMainWindowText("Import feature under construction!", MB_OKCANCEL);
    else if (gClientObjects.Open())
        gClientObjects.SortByLatitude();
    if (!gClientObjects.IsOpen()) return;
    for (const IconRow& flag : std::exchange(gEarlyFlags, {})) AddMessagePointToClientDb(flag.position, flag.name);
}

bool SaveClientObjectDb() {
    return IsTextDocument() && !gClientObjects.Records().empty() ? ExportClientObjectsAsText() : gClientObjects.Save();
}

bool InsertClientObject(const IconRow& row) {
    return Replace(-1, row);
}

bool UpdateClientObject(const IconRow& oldRow, const IconRow& newRow) {
    const int index = IndexOf(oldRow);
    return index >= 0 && Replace(index, newRow);
}

bool DeleteClientObject(const IconRow& row) {
    return gClientObjects.Delete(IndexOf(row));
}

void AddMessagePointToClientDb(GeoPoint position, const std::string& label) {
    const IconRow flag{gObjectFileName, label.substr(0, kMaxObjectName), kFlagSymbol, kRed, position};
    if (!gClientObjects.IsOpen()) return gEarlyFlags.push_back(flag);
    if (IndexOf(flag) < 0 && InsertClientObject(flag)) RedrawMap();  // units repeat their messages
}

std::vector<std::string> ListClientObjectNames() {
    return gClientObjects.Names();
}

std::vector<IconRow> FindClientObjectsByName(const std::string& name) {
    std::vector<IconRow> rows;
    for (const ClientObjectRecord& record : gClientObjects.Records())
        if (EqualsNoCase(FieldText(record.name), name)) rows.push_back(RowOf(record));
    return rows;
}

std::vector<IconRow> ListClientObjectsInRange(const MapBounds& box) {
    std::vector<IconRow> rows;
    ForEachRecordIn(gClientObjects.Records(), box,
                    [&](const ClientObjectRecord& record, int) { rows.push_back(RowOf(record)); });
    return rows;
}

std::optional<GeoPoint> FindNearestClientObject() {
    const auto& records = gClientObjects.Records();
    const auto nearest = std::ranges::min_element(records, {}, [](const ClientObjectRecord& record) {
        return TruncateInt(GeoDistance(gMapCentreLat, gMapCentreLon, record.latitude, record.longitude));
    });
    if (nearest == records.end()) return std::nullopt;
    return RowOf(*nearest).position;
}

HFONT CreateObjectFont() {
    return CreateFont(kLabelHeight, FW_NORMAL, gMapFontFace);
}

void DrawPointObject(HDC dc, GeoPoint position, COLORREF colour, int symbol, const std::string& label) {
    const POINT pixel = MapPixelOf(position.lat, position.lon);
    DrawLabelledSymbol(dc, pixel.x, pixel.y, colour, symbol, label, kNeverATrack);
}

void DrawPointObjects(HDC dc, const RECT& update, const RecordTable<ClientObjectRecord>& records) {
    if (records.empty()) return;
    const ScopedObject font(dc, CreateObjectFont());
    ForEachRecordIn(records, BoxToDraw(update), [&](const ClientObjectRecord& record, int) {
        DrawPointObject(dc, {record.latitude, record.longitude}, record.colourWord & kColourBits,
                        record.colourWord >> 24, gObjectNamesShown ? FieldText(record.name) : "");
    });
}

void DrawClientObjects(HDC dc, const RECT& update) {
    if (gClientObjectsShown) DrawPointObjects(dc, update, gClientObjects.Records());
}

void ToggleClientObjectsShown() {
    gClientObjectsShown = !gClientObjectsShown;
    RedrawMap();
}

void ToggleClientObjectNames() {
    gObjectNamesShown = !gObjectNamesShown;
    RedrawBaseMap();
}
