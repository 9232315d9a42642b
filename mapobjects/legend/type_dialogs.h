// The three windows that change one street type of the legend. Each returns false, and changes nothing, when cancelled.
#pragma once

#include <string>

#include "mapengine/legend.h"
#include "platform/controls.h"

bool EditTypeName(HWND owner, std::string& name);
bool EditTypeLook(HWND owner, StreetStyleRecord& style);
bool EditTypeThreshold(HWND owner, StreetStyleRecord& style);

// The width of the main map, in miles, from which a type with a limit is hidden.
int ThresholdMiles(const StreetStyleRecord& style);

// A piece of such a street, on the map's ground.
void DrawLookSample(HDC dc, RECT room, const StreetStyleRecord& style);
