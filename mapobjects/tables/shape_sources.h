// The shapes of all sources. A row of the object document goes to its database, any other to the table that it names.
#pragma once

#include <optional>

#include "mapobjects/objects/rows.h"

// Draws the document's shapes and those of the tables that are shown. A table is asked once for each view.
void LoadShapesInView(HDC dc, const RECT& update);

// All shapes at the point: those of the document, then those of the tables.
std::vector<ShapeRow> QueryShapesAt(GeoPoint point);

std::vector<std::string> ListShapeNames(const std::string& source);
std::vector<ShapeRow> LoadShapesByName(const std::string& source, const std::string& name);  // a table gives no points

// What a table holds that is not on the map yet. Such a row has an empty box.
std::vector<std::string> ListShapesWithoutPosition(const std::string& source);
std::optional<ShapeRow> FindShapesWithoutPosition(const std::string& source, const std::string& name);

// False when nothing has changed.
bool InsertShapeInAccess(const ShapeRow& row);
bool UpdateShapeInAccess(const ShapeRow& oldRow, const ShapeRow& newRow);
bool DeleteShapeInAccess(const ShapeRow& row);

// Shows the row in its program, or the document that is kept about it. False when nothing was shown.
bool LocateShapeInAccess(const ShapeRow& row);
