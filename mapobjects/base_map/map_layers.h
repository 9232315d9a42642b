// The street maps and raster maps as layers of the main map.
#pragma once

#include "platform/types.h"

// Draws the streets of the visible maps on the main view. Returns 2 when the operator broke it off, else 0.
int DrawVectorMaps(HDC dc, const RECT& update, bool withNames);
