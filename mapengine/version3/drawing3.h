// Draws the streets of a version-3 map, and afterwards the labels collected from all maps of a window.
#pragma once

#include <string>

#include "mapengine/streets/street_drawing.h"

// Wide streets take two calls, casings first, so that crossings join cleanly; lines take one call with both.
enum StreetPasses { kCasingPass = 1, kCentrePass = 2, kBothPasses = 3 };

// 0, or what the yield hook answered when it broke the drawing off. A missing file draws nothing.
int DrawVectorStreets(const std::string& basePath, const std::string& legendPath, const StreetDrawing& drawing,
                      int passes);

// Names lie on their streets when `centred`, else beside them. 0, or the answer of the yield hook.
int DrawStreetLabels(HWND window, HDC dc, bool centred);
void ClearStreetLabels(HWND window);
