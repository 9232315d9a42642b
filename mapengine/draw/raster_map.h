// Scanned maps: a ".bmp" or ".map" picture, and a ".def" file that places it on the earth.
#pragma once

#include <optional>
#include <string>

#include "mapengine/address_record.h"
#include "platform/types.h"

// None, and 0, without a sound ".def".
std::optional<MapBounds> RasterMapBounds(const std::string& imagePath);
double RasterUnitsPerPixel(const std::string& imagePath);  // of latitude

// Whether both files are there and sound.
bool CanDrawRasterMap(const std::string& imagePath);

// Draws what the view shows of the picture, in the rows of `update`; a second context sees it grow. A file that is
// missing or malformed draws nothing. Returns 0, or what the yield hook answered when it broke the drawing off.
int DrawRasterMap(const std::string& imagePath, const MapView& view, int width, int height, HDC dc, const RECT& update,
                  HDC second = {});
