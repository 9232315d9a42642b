// The small windows in which the operator picks a source, an icon or a shape. Icons and shapes have twins of each.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "mapobjects/objects/rows.h"
#include "mapobjects/tables/object_tables.h"

// The only source, without asking, or the one that is picked; nothing after Cancel.
std::optional<std::string> PickIconSource();
std::optional<std::string> PickShapeSource();

// The same among rows.
std::optional<IconRow> PickIcon(const std::vector<IconRow>& icons);
std::optional<ShapeRow> PickShape(const std::vector<ShapeRow>& shapes);

// Shows the only one on the map, or lets the operator go from one to the other.
void GoToIcons(const std::vector<IconRow>& icons);
void GoToShapes(const std::vector<ShapeRow>& shapes);

// Deleting at the mark needs no question, unless several would go or the mark has gone to something that nobody has
// clicked.
bool MayDelete(const std::string& name, size_t count = 1);

// A message box with a text of the string table.
void TellAboutObjects(int text, HWND owner = nullptr);
