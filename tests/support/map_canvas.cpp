// Draws street maps into a bitmap for tests and benchmarks.
#include "tests/support/map_canvas.h"

#include "mapengine/streets/markers.h"
#include "mapengine/version2/drawing2.h"
#include "mapengine/version3/drawing3.h"
#include "platform/file.h"

MapCanvas::MapCanvas(int width, int height, GeoPoint centre, double widthMetres)
    : drawing{CreateCompatibleDC({}), {}, {}, width, height, {0, 0, width, height}, 1, true, true},
      bitmap_(CreateCompatibleBitmap(drawing.dc, width, height)) {
    SelectObject(drawing.dc, bitmap_);
    SetViewScale(drawing.view, width, height, widthMetres, centre.lat, centre.lon);
    LoadRoadShields();
}

MapCanvas::~MapCanvas() {
    DeleteDC(drawing.dc);
    DeleteObject(bitmap_);
}

int MapCanvas::Draw(const std::string& basePath, const std::string& legendPath) {
    PatBlt(drawing.dc, 0, 0, drawing.width, drawing.height, WHITENESS);
    ClearMapNames(drawing.window);
    ClearStreetLabels(drawing.window);
    if (!FileExists(basePath + ".index")) {
        const int stop = DrawMapLayers(basePath, legendPath, drawing);
        return stop ? stop : DrawMapNames(drawing.window, drawing.dc, true);
    }
    int stop = DrawVectorStreets(basePath, legendPath, drawing, drawing.wide ? kCasingPass : kBothPasses);
    if (!stop && drawing.wide) stop = DrawVectorStreets(basePath, legendPath, drawing, kCentrePass);
    return stop ? stop : DrawStreetLabels(drawing.window, drawing.dc, true);
}

POINT MapCanvas::PixelOf(GeoPoint point) const {
    return GeoToScreen(drawing.view, drawing.width, drawing.height, point.lat, point.lon);
}

COLORREF MapCanvas::ColourAt(GeoPoint point, int pixelsDown) const {
    return GetPixel(drawing.dc, PixelOf(point).x, PixelOf(point).y + pixelsDown);
}

int MapCanvas::CountPixels(COLORREF colour) const {
    int count = 0;
    for (int y = 0; y < drawing.height; ++y) {
        for (int x = 0; x < drawing.width; ++x) count += GetPixel(drawing.dc, x, y) == colour;
    }
    return count;
}
