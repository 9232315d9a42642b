// The shapes of the object document: the table ".sdb", and their points in ".crd".
#pragma once

#include <optional>

#include "mapengine/store/indexed_table.h"
#include "mapobjects/objects/database.h"
#include "mapobjects/objects/rows.h"

#pragma pack(push, 1)
struct ShapeRecord : IndexedRecord {
    uint32_t colourWord = 0;  // a COLORREF, with the code of the fill pattern in the high byte
    char kind = 0;
    uint32_t attribute = 0;
    char name[kMaxObjectName + 1] = {};

    bool IsSound(i64 dataSize) const;
};
#pragma pack(pop)
static_assert(sizeof(ShapeRecord) == 51);

inline ObjectDatabase<ShapeRecord> gShapeRecords({"sdb", "crd", "tempcrd"});
inline bool gShapesShown = true;

void OpenSegmentDb();
bool SaveSegmentDb();

// False when nothing has changed. Of equal shapes the last is meant; a changed one keeps its place in the table.
bool InsertShapeRecord(const ShapeRow& row);
bool UpdateShapeRecord(const ShapeRow& oldRow, const ShapeRow& newRow);
bool DeleteShapeRecord(const ShapeRow& row);

std::vector<std::string> ListShapeRecordNames();
std::vector<ShapeRow> FindShapesByName(const std::string& name);  // in any letter case
std::vector<ShapeRow> FindShapesAt(GeoPoint point);
std::optional<GeoPoint> FindNearestShape();  // the middle that is nearest to the marked point

// With the selected font.
void DrawShape(HDC dc, const ShapeRow& shape);
void DrawShapes(HDC dc, const RECT& update);

void ToggleShapesShown();
