// The layers that the main window draws itself: the maps of the two lists, the edge zones and the cross.
#include "mapobjects/base_map/map_layers.h"
#include "mapengine/draw/colours.h"
#include "mapengine/draw/polygon_layer.h"
#include "mapengine/draw/raster_map.h"
#include "mapengine/version2/drawing2.h"
#include "mapengine/version3/drawing3.h"
#include "mapobjects/base_map/shapefile.h"
#include "mapobjects/places/landmarks.h"
#include "model/options.h"
#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/ui/scale.h"
#include "shell/view/file_choosers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"

namespace {

constexpr int kBrokenOff = 2;  // by Esc; Space ends only the map being drawn

constexpr COLORREF kEdgeZoneColour = RGB(214, 228, 253), kEdgeArrowColour = RGB(37, 99, 235);
constexpr uint8_t kEdgeZoneOpacity = 160;

// Stops when `draw` answers that the operator broke it off.
int ForVisibleMaps(const std::function<int(const MapListEntry&)>& draw) {
    const MapBounds view = MainViewBox();
    for (const MapListEntry& map : gVectorMapList) {
        if (VectorMapVisible(map, gMapScale, view) && draw(map) == kBrokenOff) return kBrokenOff;
    }
    return 0;
}

void DrawRasterMaps(HDC dc, const RECT& update) {
    const MapBounds view = MainViewBox();
    for (const RasterMapEntry& map : gRasterMapList) {
        if (!map.shown || !RasterMapVisible(map, view)) continue;
        if (DrawRasterMap(map.path, gMainView, gViewWidth, gViewHeight, dc, update) == kBrokenOff) return;
    }
}

// Areas are drawn of every map in view; their names only of those that are shown at this scale.
void DrawAreas(HDC dc, const RECT& update, int what) {
    const MapBounds view = MainViewBox();
    std::vector<RECT> names;
    for (const MapListEntry& map : gVectorMapList) {
        if (what == kDrawAreaNames ? !VectorMapVisible(map, gMapScale, view) : !MapMeetsView(map.box, view)) continue;
        if (DrawPolygonLayers(map.path, dc, nullptr, gMainView, gViewWidth, gViewHeight, update, map.legend, what,
                              gMainWindow, &names) == kBrokenOff)
            return;
    }
}

void DrawShapefile(HDC dc, const RECT& update, bool areas) {
    OpenShapefileWithProjection(gShapefilePath, dc, gMainView, gViewWidth, gViewHeight, update, areas);
}

void DrawAreaNames(HDC dc, const RECT& update) {
    const ScopedObject font(dc, CreateFont(-12, FW_BOLD, gMapFontFace));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, RGB(51, 65, 85));
    SetTextHalo(dc, kWhite);
    DrawAreas(dc, update, kDrawAreaNames);
}

int DrawStreetsOf(const MapListEntry& map, StreetDrawing drawing) {
    if (!map.version3) {
        drawing.wide = gMapScale <= kWideStreetsScale;
        return DrawMapLayers(map.path, map.legend, drawing);
    }
    drawing.wide = HasWideStreets(gMapScale);
    if (!drawing.wide) {
        drawing.labelLevel = 0;
        return DrawVectorStreets(map.path, map.legend, drawing, kBothPasses);
    }
    const int result = DrawVectorStreets(map.path, map.legend, drawing, kCasingPass);
    return result != 0 ? result : DrawVectorStreets(map.path, map.legend, drawing, kCentrePass);
}

void DrawStreets(HDC dc, const RECT& update) {
    ClearMapNames(gMainWindow);
    ClearStreetLabels(gMainWindow);
    if (DrawVectorMaps(dc, update, gStreetNamesOn == kOptionOn && gMapScale <= gStreetNameMaxScale) != 0) return;
    DrawMapNames(gMainWindow, dc, true);
    DrawStreetLabels(gMainWindow, dc, true);
}

// A small arrow in the middle of each band says what a click there does.
void DrawEdgeArrows(HDC dc) {
    const int w = gViewWidth, h = gViewHeight, in = kEdgeBand / 2;
    const POINT arrows[] = {{w / 2 - 6, in + 3}, {w / 2, in - 3},         {w / 2 + 6, in + 3}, {w / 2 - 6, h - in - 4},
                            {w / 2, h - in + 2}, {w / 2 + 6, h - in - 4}, {in + 3, h / 2 - 6}, {in - 3, h / 2},
                            {in + 3, h / 2 + 6}, {w - in - 4, h / 2 - 6}, {w - in + 2, h / 2}, {w - in - 4, h / 2 + 6}};
    constexpr DWORD kCounts[] = {3, 3, 3, 3};
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 2, kEdgeArrowColour));
    SetSmoothing(dc, true);
    PolyPolyline(dc, arrows, kCounts, std::size(kCounts));
}

void DrawEdgeZones(HDC dc, const RECT& update) {
    const int w = gViewWidth, h = gViewHeight, band = kEdgeBand, in = kEdgeCorner - 1, out = kEdgeCorner + 1;
    const RECT inside{band, band, w - band, h - band};
    if (RECT both{}; IntersectRect(&both, &update, &inside) && both == update) return;

    const auto tint = [&](RECT zone) {
        if (IntersectRect(&zone, &zone, &update)) TintRect(dc, zone, kEdgeZoneColour, kEdgeZoneOpacity);
    };
    // Each edge in three pieces; the corners themselves belong to the top and the bottom edge.
    for (const int y : {0, h - band}) {
        for (const auto& [from, to] : {std::pair{0, in}, {out, w - out}, {w - in, w}}) tint({from, y, to, y + band});
    }
    for (const int x : {0, w - band}) {
        for (const auto& [from, to] : {std::pair{band, in}, {out, h - out}, {h - in, h - band}}) {
            tint({x, from, x + band, to});
        }
    }
    DrawEdgeArrows(dc);
}

}  // namespace

int DrawVectorMaps(HDC dc, const RECT& update, bool withNames) {
    const StreetDrawing drawing{.dc = dc,
                                .window = gMainWindow,
                                .view = gMainView,
                                .width = gViewWidth,
                                .height = gViewHeight,
                                .update = update,
                                .labelLevel = withNames,
                                .names = true};
    return ForVisibleMaps([&](const MapListEntry& map) {
        const int result = DrawStreetsOf(map, drawing);
        DrawMapFileLandmarks(map.path, dc, update);
        return result;
    });
}

void RegisterBaseMapLayers() {
    SetPaintLayer(Layer::RasterMaps, DrawRasterMaps);
    SetPaintLayer(Layer::Polygons, [](HDC dc, const RECT& update) { DrawAreas(dc, update, kDrawAreas); });
    SetPaintLayer(Layer::ShapefileAreas, [](HDC dc, const RECT& update) { DrawShapefile(dc, update, true); });
    SetPaintLayer(Layer::Streets, DrawStreets);
    SetPaintLayer(Layer::ShapefileLines, [](HDC dc, const RECT& update) { DrawShapefile(dc, update, false); });
    SetPaintLayer(Layer::PolygonNames, DrawAreaNames);
    SetPaintLayer(Layer::EdgeZones, DrawEdgeZones);
    SetPaintLayer(Layer::MarkCross, [](HDC dc, const RECT&) { DrawMarkCross(dc); });
}
