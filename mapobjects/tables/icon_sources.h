// The icons of all sources. A row of the object document goes to its database, any other to the table that it names.
#pragma once

#include <optional>

#include "mapobjects/objects/rows.h"

// Draws the document's icons and those of the tables that are shown.
void LoadIconsInView(HDC dc, const RECT& update);

// Of all sources, shown or not; the document's come first.
std::vector<IconRow> LoadIconsInRange(const MapBounds& box);

std::vector<std::string> ListIconNames(const std::string& source);
std::vector<IconRow> LoadIconsByName(const std::string& source, const std::string& name);

// To the marked point. The operator is told when a table gives none.
std::optional<GeoPoint> FindNearestIcon(const std::string& source);

// What a table holds that is not on the map yet.
std::vector<std::string> ListIconsWithoutPosition(const std::string& source);
std::optional<IconRow> FindIconsWithoutPosition(const std::string& source, const std::string& name);

// False when nothing has changed.
bool InsertIconInAccess(const IconRow& row);
bool UpdateIconInAccess(const IconRow& oldRow, const IconRow& newRow);
bool DeleteIconInAccess(const IconRow& row);

// Shows the row in its program, or the document that is kept about it.
void LocateIconInAccess(const IconRow& row);
