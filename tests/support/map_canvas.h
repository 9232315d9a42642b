// A white picture with a map view, to draw street maps into without a window.
#pragma once

#include <string>

#include "mapengine/streets/street_drawing.h"
#include "platform/draw.h"

class MapCanvas {
public:
    MapCanvas(int width, int height, GeoPoint centre, double widthMetres);
    MapCanvas(const MapCanvas&) = delete;
    ~MapCanvas();

    // Wipes the picture and draws streets and labels of a map of either version, as the main window does.
    // Returns what the yield hook answered.
    int Draw(const std::string& basePath, const std::string& legendPath);

    POINT PixelOf(GeoPoint point) const;
    COLORREF ColourAt(GeoPoint point, int pixelsDown = 0) const;
    int CountPixels(COLORREF colour) const;

    StreetDrawing drawing;  // wide and with names, unless changed

private:
    HBITMAP bitmap_;
};
