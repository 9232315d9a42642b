// Paints the main map: the kept base map, drawn anew only when it has changed, and the layers over it.
#include "shell/main_window/paint_layers.h"

#include <algorithm>

#include "mapengine/draw/palette.h"
#include "model/options.h"
#include "model/steps.h"
#include "platform/clock.h"
#include "platform/draw.h"
#include "platform/window.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"

namespace {

std::array<std::function<void(HDC, const RECT&)>, static_cast<size_t>(Layer::Count)> gLayers;
HBITMAP gMapWithObjects{};

bool IsSwitchedOff(Layer layer) {
    switch (layer) {
        case Layer::RasterMaps: return gRasterLayerOn != kOptionOn;
        case Layer::PolygonNames: return gSitesOn != kOptionOn;
        case Layer::PlaceTags: return gPlaceTagsOn != kOptionOn;
        case Layer::Shapes:
        case Layer::Icons: return gOverlayLayerOn != kOptionOn;
        case Layer::StreetSigns: return gStreetSignsOn != kOptionOn;
        default: return false;
    }
}

void DrawLayers(Layer first, Layer last, HDC dc, const RECT& update) {
    for (auto i = static_cast<size_t>(first); i <= static_cast<size_t>(last); ++i) {
        if (!IsSwitchedOff(static_cast<Layer>(i))) DrawPaintLayer(static_cast<Layer>(i), dc, update);
    }
}

void DrawBaseMap(HDC window, const RECT& view) {
    RunSteps(ViewStep::ForgetShapeAnswers, ViewStep::ForgetSelectedAlertRegion);
    const MapBounds box = MainViewBox();
    if (std::ranges::none_of(gVectorMapList, [&](const auto& map) { return VectorMapVisible(map, gMapScale, box); })) {
        RunStep(ViewStep::RequestServerMap);
    }

    const HDC memory = BeginOffscreen(window);
    if (!memory) return;
    FillSolidRect(memory, view, kMapBackground);
    DrawLayers(Layer::RasterMaps, Layer::RasterMaps, memory, view);
    if (!IsSwitchedOff(Layer::RasterMaps)) ExcludeRasterMaps(memory);
    DrawLayers(Layer::Polygons, Layer::PluginBaseDrawings, memory, view);
    gMapRedrawFlags &= ~kBaseMapChanged;
    RunStep(ViewStep::TellPlugins);
    EndOffscreen(memory, window, view);
}

// The objects on the map stand still, and so cost nothing when a vehicle moves over them. False when no picture of them
// can be kept: then they must be drawn at this paint.
bool ShowKeptObjects(HDC window, const RECT& view, const RECT& update) {
    if (gObjectsDrawnAtEveryPaint()) return false;
    if (GetBitmapSize(gMapWithObjects) != SIZE{gViewWidth, gViewHeight}) {
        FreeKeptObjects();
        gMapWithObjects = CreateCompatibleBitmap(window, gViewWidth, gViewHeight);
        gMapRedrawFlags |= kObjectsChanged;
    }
    if (!gMapWithObjects) return false;
    const HDC memory = CreateCompatibleDC(window);
    SelectObject(memory, gMapWithObjects);
    if (gMapRedrawFlags & kObjectsChanged) {
        gMapRedrawFlags &= ~kObjectsChanged;
        BlitOffscreen(memory, view);
        DrawLayers(Layer::PlaceTags, Layer::StreetSigns, memory, view);
    }
    BlitRect(memory, window, update);
    DeleteDC(memory);
    return true;
}

// What the panels leave uncovered, as while the window is being enlarged.
void FillBesideView(HDC dc, const RECT& view, const RECT& update) {
    const ScopedDCState state(dc);
    ExcludeClipRect(dc, view.left, view.top, view.right, view.bottom);
    FillSolidRect(dc, update, GetSysColor(COLOR_BTNFACE));
}

}  // namespace

void SetPaintLayer(Layer layer, std::function<void(HDC dc, const RECT& update)> draw) {
    gLayers[static_cast<size_t>(layer)] = std::move(draw);
}

bool HasPaintLayer(Layer layer) {
    return gLayers[static_cast<size_t>(layer)] != nullptr;
}

void DrawPaintLayer(Layer layer, HDC dc, const RECT& update) {
    const ScopedDCState state(dc);
    if (const auto& draw = gLayers[static_cast<size_t>(layer)]) draw(dc, update);
}

void FreeKeptObjects() {
    DeleteObject(gMapWithObjects);
    gMapWithObjects = nullptr;
}

void PaintMainWindow() {
    if (gMapRedrawFlags & kBaseMapChanged) RedrawMap();  // no part of the old picture may stay
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(gMainWindow, &paint);
    const RECT view{0, 0, gViewWidth, gViewHeight};
    RECT update{};
    const bool onView = IntersectRect(&update, &paint.rcPaint, &view);
    if (update != paint.rcPaint) FillBesideView(dc, view, paint.rcPaint);
    if (onView) {
        IntersectClipRect(dc, view.left, view.top, view.right, view.bottom);
        if ((gMapRedrawFlags & kBaseMapChanged) || !BlitOffscreen(dc, update)) DrawBaseMap(dc, view);
        const bool objectsShown = ShowKeptObjects(dc, view, update);
        gOverlayPaintStart = GetTickCount();
        DrawLayers(objectsShown ? Layer::EdgeZones : Layer::PlaceTags, Layer::MarkCross, dc, update);
    }
    EndPaint(gMainWindow, &paint);
}
