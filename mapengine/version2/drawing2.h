// Draws the streets of a version-2 map, and afterwards the names collected from all maps of a window.
#pragma once

#include <string>

#include "mapengine/streets/street_drawing.h"

// 0, or what the yield hook answered when it broke the drawing off. A missing file draws nothing.
// A second device context gets a copy of the drawn rectangle.
int DrawMapLayers(const std::string& basePath, const std::string& legendPath, const StreetDrawing& drawing,
                  HDC second = {});

// Names lie on their streets when `centred`, else beside them. 0, or the answer of the yield hook.
int DrawMapNames(HWND window, HDC dc, bool centred);
void ClearMapNames(HWND window);
