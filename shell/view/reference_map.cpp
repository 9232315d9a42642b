// The window of the reference map. Its streets are kept in a picture, since every moving track repaints a bit of it.
#include "shell/view/reference_map.h"

#include <utility>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/polygon_layer.h"
#include "mapengine/draw/raster_map.h"
#include "mapengine/streets/geometry.h"
#include "mapengine/version2/drawing2.h"
#include "mapengine/version3/drawing3.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/dialog.h"
#include "platform/draw.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/main_window/paint_layers.h"
#include "shell/register.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/map_sets.h"
#include "shell/view/map_view.h"

namespace {

constexpr char kReferenceMapClass[] = "ReferenceMapClass";
constexpr int kCaptionText = 1399;
constexpr int kCornerGap = 15;
constexpr double kWidestWithAreas = 241350;  // metres

HBITMAP gBasePicture{};
bool gReferenceViewChanged = true;  // the next paint draws the streets anew

void DrawAreas(HDC dc, const RECT& all, const MapBounds& box, int what) {
    if (gSitesOn != kOptionOn || gReferenceScale > kWidestWithAreas) return;
    const ScopedObject font(dc, CreateFont(-10));
    std::vector<RECT> names;
    for (const MapListEntry& map : gVectorMapList) {
        if (BoxIntersectsView(map.box, box))
            DrawPolygonLayers(map.path, dc, nullptr, gReferenceView, all.right, all.bottom, all, map.legend, what,
                              gReferenceWindow, &names);
    }
}

void DrawVectorLayers(HDC dc, const RECT& all) {
    const int width = all.right, height = all.bottom;
    const MapBounds box = BoxOfPixels(gReferenceView, width, height, all);
    DrawAreas(dc, all, box, kDrawAreas);
    ClearMapNames(gReferenceWindow);
    ClearStreetLabels(gReferenceWindow);
    const bool names = gStreetNamesOn == kOptionOn && gReferenceScale <= gStreetNameMaxScale;
    const double listScale =
        gDistanceUnit == 'K' ? gReferenceScale * 1.6 : gReferenceScale;  // here the list counts in that unit
    for (const MapListEntry& map : gVectorMapList) {
        if (!VectorMapVisible(map, listScale, box)) continue;
        const int labelLevel = names && (!map.version3 || HasWideStreets(gReferenceScale));
        const StreetDrawing drawing{dc, gReferenceWindow, gReferenceView, width, height, all, labelLevel, true};
        if (map.version3) {
            DrawVectorStreets(map.path, map.legend, drawing, kBothPasses);
        } else {
            DrawMapLayers(map.path, map.legend, drawing);
        }
    }
    DrawMapNames(gReferenceWindow, dc, true);
    DrawStreetLabels(gReferenceWindow, dc, true);
    DrawAreas(dc, all, box, kDrawAreaNames);
}

void DrawBasePicture(const RECT& all) {
    DeleteObject(gBasePicture);
    const HDC dc = CreateCompatibleDC(nullptr);
    gBasePicture = CreateCompatibleBitmap(dc, all.right, all.bottom);
    SelectObject(dc, gBasePicture);
    FillSolidRect(dc, all, kMapBackground);
    if (gRefMapKind == kScannedReferenceMap || (gRefMapKind == kReferenceMapAsMain && gRasterLayerOn == kOptionOn)) {
        for (const RasterMapEntry& map : gRasterMapList)
            DrawRasterMap(map.path, gReferenceView, all.right, all.bottom, dc, all);
    } else {
        DrawVectorLayers(dc, all);
    }
    DeleteDC(dc);
}

void DrawMainMapFrame(HDC dc) {
    const auto pixelOf = [](int x, int y) {
        const GeoPoint corner = MapPointAt({x, y});
        return GeoToScreen(gReferenceView, gReferenceViewWidth, gReferenceViewHeight, corner.lat, corner.lon);
    };
    const POINT from = pixelOf(0, 0), to = pixelOf(gViewWidth, gViewHeight);
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 2, kRed));
    const ScopedSelect brush(dc, GetStockObject(HOLLOW_BRUSH));
    Rectangle(dc, from.x, from.y, to.x, to.y);
}

void Paint(HWND window) {
    if (gReferenceViewChanged) InvalidateRect(window, nullptr, false);  // no part of the old picture may stay
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    const RECT all{0, 0, gReferenceViewWidth, gReferenceViewHeight};
    if (!IsRectEmpty(&all)) {
        if (gReferenceViewChanged) DrawBasePicture(all);
        gReferenceViewChanged = false;
        DrawBitmap(dc, 0, 0, gBasePicture);
        DrawPaintLayer(Layer::ReferenceMapTracks, dc, paint.rcPaint);
        DrawMainMapFrame(dc);
    }
    EndPaint(window, &paint);
}

void Resize(HWND window) {
    RECT client{};
    GetClientRect(window, &client);
    if (IsRectEmpty(&client)) return;
    gReferenceViewWidth = client.right;
    gReferenceViewHeight = client.bottom;
    if (gReferenceRatio > 0) gReferenceScale = gMapScale * gReferenceRatio;
    const GeoPoint centre = MapPointAt({gViewWidth / 2, gViewHeight / 2});
    SetReferenceView(centre.lat, centre.lon);
}

void SetOpen(HWND window) {
    gReferenceWindow = window;
    PressToolButton(kToolReferenceMap, window != nullptr);
    CheckCommand(kCmdReferenceMap, window != nullptr);
}

LRESULT ReferenceMapWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_CREATE: SetOpen(window); return 0;
        case WM_SIZE: Resize(window); return 0;
        case WM_PAINT: Paint(window); return 0;
        case WM_LBUTTONDOWN: {
            const GeoPoint point = ScreenToGeo(gReferenceView, gReferenceViewWidth, gReferenceViewHeight,
                                               GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
            SetMapCentre(point.lat, point.lon);
            RecentreMap(point.lat, point.lon);
            return 0;
        }
        case WM_DESTROY:
            GetWindowRect(window, &gRefMapRect);
            DeleteObject(std::exchange(gBasePicture, {}));
            ClearMapNames(window);
            ClearStreetLabels(window);
            SetOpen(nullptr);
            return 0;
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}

HWND CreateReferenceMapWindow(HWND owner) {
    const WNDCLASS windowClass{
        .lpfnWndProc = ReferenceMapWndProc, .hCursor = LoadCursor(IDC_ARROW), .lpszClassName = kReferenceMapClass};
    RegisterClass(&windowClass);
    RECT place = gRefMapRect;
    if (IsRectEmpty(&place) || !IsRectOnAnyScreen(place)) {
        POINT corner{2 * gViewWidth / 3 - kCornerGap, 2 * gViewHeight / 3 - kCornerGap};
        ClientToScreen(owner, &corner);
        place = {corner.x, corner.y, corner.x + gViewWidth / 3, corner.y + gViewHeight / 3};
    }
    const HWND window = CreateWindow(kReferenceMapClass, LoadResString(kCaptionText),
                                     WS_VISIBLE | WS_CLIPSIBLINGS | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME, place.left,
                                     place.top, RectWidth(place), RectHeight(place), owner);
    Resize(window);
    return window;
}

void ToggleReferenceMap() {
    if (gReferenceWindow) {
        DestroyWindow(gReferenceWindow);
    } else {
        CreateReferenceMapWindow(gMainWindow);
    }
}

}  // namespace

void SetReferenceView(int32_t lat, int32_t lon) {
    if (!gReferenceWindow || gReferenceViewWidth <= 0 || gReferenceViewHeight <= 0) return;
    SetViewScale(gReferenceView, gReferenceViewWidth, gReferenceViewHeight, gReferenceScale, lat, lon);
    RedrawReferenceMap();
}

void RedrawReferenceMap() {
    gReferenceViewChanged = true;
    if (gReferenceWindow) InvalidateRect(gReferenceWindow, nullptr, false);
}

void RegisterReferenceMap() {
    SetCommand(kCmdReferenceMap, ToggleReferenceMap);
    RegisterDialog("REFMAPSCALE", ReferenceMapSettingsDlgProc);
}
