// Moving the main map, the cross at the marked point, the kept base map, and the commands that zoom and pan.
#include "shell/view/map_view.h"

#include <algorithm>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "model/options.h"
#include "model/steps.h"
#include "platform/draw.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/register.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/reference_map.h"

namespace {

constexpr int kCrossArm = 5;

bool gCrossHidden = false;
bool gZoomToolInUse = false;
HBITMAP gBaseMap{};

// The bottom edge counts as inside.
bool IsInView(POINT point) {
    return point.x >= 0 && point.x < gViewWidth && point.y >= 0 && point.y <= gViewHeight;
}

void InvalidateCross() {
    const POINT pixel = MarkedPixel();
    if (!IsInView(pixel)) return;
    RECT cross{pixel.x, pixel.y, pixel.x + 1, pixel.y + 1};
    InflateRect(&cross, kCrossArm + 2, kCrossArm + 2);
    InvalidateRect(gMainWindow, &cross, false);
}

GeoPoint ViewCentre() {
    return MapPointAt({gViewWidth / 2, gViewHeight / 2});
}

void ForgetZoomTool() {
    gZoomToolInUse = gZoomToolSticky = gZoomToolSelectsUnits = false;
    PressToolButton(kToolZoomArea, false);
    EnableToolButton(kToolZoomArea, true);
    EnableCommand(kCmdZoomToRectangle, true);
}

void StartStickyZoomTool() {
    gMapCursor = LoadCursor("ZoomInnCursor");
    SetZoomTool();
    gZoomToolSticky = true;
    PressToolButton(kToolZoomArea, true);
}

void ToggleStickyZoomTool() {
    if (gZoomToolSticky) {
        EndZoomTool();
    } else if (!IsMouseToolWaiting()) {
        StartStickyZoomTool();
    }
}

void ZoomByButton(int command) {
    RunCommand(command);
    if (gZoomToolSticky) EndZoomTool();
}

}  // namespace

void SetMapCentre(int32_t lat, int32_t lon, MarkedBy by) {
    gMarkedBy = by;
    gMapCentreLat = std::clamp(lat, -kViewLatitudeLimit, kViewLatitudeLimit);
    gMapCentreLon = lon;
    ProjectMark();
}

void ProjectMark() {
    const POINT pixel = MapPixelOf(gMapCentreLat, gMapCentreLon);
    gMarkedPointX = pixel.x;
    gMarkedPointY = pixel.y;
}

void RecentreMap(int32_t lat, int32_t lon) {
    SetViewScaleMetres(gMainView, gViewWidth, gViewHeight, lat, lon);
    ProjectMark();
    if (!IsInView(MarkedPixel())) {
        const GeoPoint centre = ViewCentre();
        SetMapCentre(centre.lat, centre.lon, MarkedBy::Pan);
    }
    RedrawBaseMap();
    ShowMarkedPlace();
    if (!gRefMapFollows) SetReferenceView(lat, lon);
    InvalidateRect(gReferenceWindow, nullptr, false);  // the frame of the main map moves in any case
    RunStep(ViewStep::EnableTrackActionButtons);
    UpdateWindow(gMainWindow);
}

void RecentreMapOnPixel(POINT pixel) {
    const GeoPoint place = MapPointAt(pixel);
    RecentreMap(place.lat, place.lon);
}

void PanMapTo(POINT pixel) {
    constexpr int kRim = 2;
    RecentreMapOnPixel(pixel);
    const RECT inner{kRim, kRim, gViewWidth - kRim, gViewHeight - kRim};
    if (PtInRect(&inner, MarkedPixel())) return;
    HideMarkCross();
    const GeoPoint centre = ViewCentre();
    SetMapCentre(centre.lat, centre.lon, MarkedBy::Pan);
    ShowMarkCross();
    ShowMarkedPlace();
}

void RecentreOnMarkedPoint() {
    RecentreMap(gMapCentreLat, gMapCentreLon);
}

void RecentreReferenceMap(int32_t lat, int32_t lon) {
    if (gRefMapFollows) SetReferenceView(lat, lon);
}

void RedrawBothMaps() {
    RedrawBaseMap();
    RedrawReferenceMap();
}

bool ShowMapPoint(int32_t lat, int32_t lon, MarkedBy by) {
    if (IsInView(MapPixelOf(lat, lon))) {
        SetMarkedPoint(lat, lon, by);
        return false;
    }
    SetMapCentre(lat, lon, by);
    RecentreMap(lat, lon);
    return true;
}

void SetMarkedPoint(int32_t lat, int32_t lon, MarkedBy by) {
    HideMarkCross();
    SetMapCentre(lat, lon, by);
    ShowMarkCross();
    if (by == MarkedBy::Operator) RunSteps<MarkStep>();
    ShowMarkedPlace();
}

void ZoomMapOn(GeoPoint centre, double width, MarkedBy by) {
    SetMapCentre(centre.lat, centre.lon, by);
    ZoomMapTo(width);
    ShowMarkedPlace();
}

void GoAlongTo(GeoPoint place) {
    SetMapCentre(place.lat, place.lon, MarkedBy::Program);
    RecentreMap(place.lat, place.lon);
}

void ShowMarkedPlace() {
    if (gMarkedBy != MarkedBy::Program)
        RunSteps<PlaceStep>();
    else
        RunSteps(PlaceStep{}, PlaceStep::ListNearestUnits);
}

void MarkViewCentre() {
    const GeoPoint centre = ViewCentre();
    SetMarkedPoint(centre.lat, centre.lon);
}

void DrawMarkCross(HDC dc) {
    const auto [x, y] = MarkedPixel();
    if (gCrossHidden || !IsInView({x, y})) return;
    constexpr int arm = kCrossArm;
    const POINT ends[] = {{x - arm, y - arm}, {x + arm, y + arm}, {x - arm, y + arm}, {x + arm, y - arm}};
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 2, kRed));
    const bool smooth = SetSmoothing(dc, true);
    Polyline(dc, ends, 2);
    Polyline(dc, ends + 2, 2);
    SetSmoothing(dc, smooth);
}

void ShowMarkCross() {
    gCrossHidden = false;
    InvalidateCross();
}

void HideMarkCross() {
    gCrossHidden = true;
    InvalidateCross();
}

bool HasOffscreen() {
    return GetBitmapSize(gBaseMap) == SIZE{gViewWidth, gViewHeight};
}

HDC BeginOffscreen(HDC window) {
    if (!HasOffscreen()) {
        FreeOffscreen();
        gBaseMap = CreateCompatibleBitmap(window, gViewWidth, gViewHeight);
    }
    if (!gBaseMap) return nullptr;
    const HDC memory = CreateCompatibleDC(window);
    SelectObject(memory, gBaseMap);
    return memory;
}

void EndOffscreen(HDC memory, HDC target, const RECT& part) {
    DeleteDC(memory);
    BlitOffscreen(target, part);
}

bool BlitOffscreen(HDC target, const RECT& part) {
    if (!HasOffscreen()) return false;
    const HDC memory = CreateCompatibleDC(target);
    SelectObject(memory, gBaseMap);
    BlitRect(memory, target, part);
    DeleteDC(memory);
    return true;
}

void FreeOffscreen() {
    DeleteObject(gBaseMap);
    gBaseMap = nullptr;
}

void BeginZoomTool() {
    if (IsMouseToolWaiting()) return;
    gMapCursor = LoadCursor("ZoomInCursor");
    SetZoomTool();
    EnableToolButton(kToolZoomArea, false);
    EnableCommand(kCmdZoomToRectangle, false);
}

void SetZoomTool() {
    BeginMouseTool(ZoomRectToolProc, nullptr, gMapCursor);
    gZoomToolInUse = true;
}

void EndZoomTool() {
    EndMouseTool();
    ForgetZoomTool();
}

void NoticeZoomToolReplaced() {
    if (gZoomToolInUse && gMouseTool != ZoomRectToolProc) ForgetZoomTool();
}

void RegisterViewCommands() {
    SetCommand(kCmdZoomIn, [] { ZoomMapTo(gMapScale / gZoomFactor); });
    SetCommand(kCmdZoomOut, [] { ZoomMapTo(gMapScale * gZoomFactor); });
    SetCommand(kCmdAutoZoom, [] {
        ZoomMapTo(gAutoZoomScale);
        ShowMarkedPlace();
    });
    SetCommand(kCmdZoomToRectangle, BeginZoomTool);
    SetCommand(kCmdSelectUnitsByArea, [] {
        StartStickyZoomTool();
        gZoomToolSelectsUnits = true;
    });
    SetCommand(kCmdCentreMap, RecentreOnMarkedPoint);
    SetCommand(kCmdCentreOnMark, RecentreOnMarkedPoint);
    SetCommand(kCmdPanNorth, [] { PanMapTo({gViewWidth / 2, 0}); });
    SetCommand(kCmdPanSouth, [] { PanMapTo({gViewWidth / 2, gViewHeight}); });
    SetCommand(kCmdPanEast, [] { PanMapTo({gViewWidth, gViewHeight / 2}); });
    SetCommand(kCmdPanWest, [] { PanMapTo({0, gViewHeight / 2}); });

    SetToolButton(kToolZoomIn, [] { ZoomByButton(kCmdZoomIn); });
    SetToolButton(kToolZoomOut, [] { ZoomByButton(kCmdZoomOut); });
    SetToolButton(kToolZoomArea, ToggleStickyZoomTool);
}

EdgeZone EdgeZoneAt(int x, int y) {
    const bool west = x < kEdgeCorner, east = gViewWidth - x < kEdgeCorner;
    const bool north = y < kEdgeCorner, south = gViewHeight - y < kEdgeCorner;
    if (y < kEdgeBand) return west ? kNorthWest : east ? kNorthEast : kNorth;
    if (y >= gViewHeight - kEdgeBand) return west ? kSouthWest : east ? kSouthEast : kSouth;
    if (x < kEdgeBand) return north ? kNorthWest : south ? kSouthWest : kWest;
    if (x >= gViewWidth - kEdgeBand) return north ? kNorthEast : south ? kSouthEast : kEast;
    return kNoEdge;
}
