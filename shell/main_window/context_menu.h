// The menus that pop up on the map.
#pragma once

#include <string>

#include "platform/menu.h"

// Appends the item, with a line between it and the one before; a number names a text of the string table.
void AddItem(HMENU menu, int command, const std::string& text);
void AddItem(HMENU menu, int command, int text);

// Shows the menu at a pixel of the map, unless it is empty, and destroys it.
bool ShowMenu(HMENU menu, POINT at);
