// Moving the main map, the cross at the marked point, the kept base map, and the commands that zoom and pan.
#include "shell/view/map_view.h"

#include <algorithm>
#include <optional>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/palette.h"
#include "model/options.h"
#include "model/steps.h"
#include "platform/draw.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/register.h"
#include "shell/ui/placement.h"
#include "shell/ui/scale.h"
#include "shell/ui/tool_bar.h"
#include "shell/view/main_map.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/reference_map.h"

namespace {

constexpr int kCrossArm = 5;

bool gCrossHidden = false;
std::optional<GeoPoint> gShownPlace;  // see PointOut
bool gZoomToolInUse = false;
HBITMAP gBaseMap{};

// The bottom edge counts as inside.
bool IsInView(POINT point) {
    return point.x >= 0 && point.x < gViewWidth && point.y >= 0 && point.y <= gViewHeight;
}

POINT CrossPixel() {
    return gShownPlace ? MapPixelOf(gShownPlace->lat, gShownPlace->lon) : POINT{gMarkedPointX, gMarkedPointY};
}

void InvalidateCross() {
    const POINT pixel = CrossPixel();
    if (!IsInView(pixel)) return;
    RECT cross{pixel.x, pixel.y, pixel.x + 1, pixel.y + 1};
    InflateRect(&cross, kCrossArm + 2, kCrossArm + 2);
    InvalidateRect(gMainWindow, &cross, false);
}

void MoveCross(GeoPoint place) {
    HideMarkCross();
    gShownPlace = {std::clamp(place.lat, -kViewLatitudeLimit, kViewLatitudeLimit), place.lon};
    ShowMarkCross();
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

void SetMapCentre(int32_t lat, int32_t lon) {
    gShownPlace.reset();
    gMapCentreLat = std::clamp(lat, -kViewLatitudeLimit, kViewLatitudeLimit);
    gMapCentreLon = lon;
    ProjectMark();
}

void ProjectMark() {
    const POINT pixel = MapPixelOf(gMapCentreLat, gMapCentreLon);
    gMarkedPointX = pixel.x;
    gMarkedPointY = pixel.y;
}

GeoPoint CrossPlace() {
    return gShownPlace.value_or(GeoPoint{gMapCentreLat, gMapCentreLon});
}

void RecentreMap(int32_t lat, int32_t lon) {
    SetViewScaleMetres(gMainView, gViewWidth, gViewHeight, lat, lon);
    ProjectMark();
    if (!IsInView(CrossPixel())) {
        const GeoPoint centre = ViewCentre();
        SetMapCentre(centre.lat, centre.lon);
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

void KeepMapMiddle(GeoPoint middle) {
    if (MapPixelOf(middle.lat, middle.lon) == POINT{gViewWidth / 2, gViewHeight / 2}) return;  // to the very fraction
    SetViewScaleMetres(gMainView, gViewWidth, gViewHeight, middle.lat, middle.lon);
    ProjectMark();
    if (!gRefMapFollows) SetReferenceView(middle.lat, middle.lon);
}

void PanMapTo(POINT pixel) {
    constexpr int kRim = 2;
    RecentreMapOnPixel(pixel);
    const RECT inner{kRim, kRim, gViewWidth - kRim, gViewHeight - kRim};
    if (PtInRect(&inner, CrossPixel())) return;
    HideMarkCross();
    const GeoPoint centre = ViewCentre();
    SetMapCentre(centre.lat, centre.lon);
    ShowMarkCross();
    ShowMarkedPlace();
}

void RecentreOnCross() {
    RecentreMap(CrossPlace().lat, CrossPlace().lon);
}

void RecentreReferenceMap(int32_t lat, int32_t lon) {
    if (gRefMapFollows) SetReferenceView(lat, lon);
}

void RedrawBothMaps() {
    RedrawBaseMap();
    RedrawReferenceMap();
}

bool PointOut(GeoPoint place) {
    MoveCross(place);
    const bool moves = !IsInView(CrossPixel());
    moves ? RecentreOnCross() : ShowMarkedPlace();
    return moves;
}

void PointOutInMiddle(GeoPoint place) {
    if (!PointOut(place)) RecentreOnCross();
}

void PointOutBesideWindows(GeoPoint place) {
    MoveCross(place);
    SetViewScaleMetres(gMainView, gViewWidth, gViewHeight, place.lat, place.lon);
    const POINT pixel = CrossPixel(), free = FreeMiddleOfMap();
    RecentreMapOnPixel({pixel.x + gViewWidth / 2 - free.x, pixel.y + gViewHeight / 2 - free.y});
}

void PointOutZoomed(GeoPoint centre, double width) {
    MoveCross(centre);
    ZoomMapTo(width);
    ShowMarkedPlace();
}

bool ShowMapPoint(int32_t lat, int32_t lon) {
    if (IsInView(MapPixelOf(lat, lon))) {
        SetMarkedPoint(lat, lon);
        return false;
    }
    SetMapCentre(lat, lon);
    RecentreMap(lat, lon);
    return true;
}

void ShowMarkedPlace() {
    gShownPlace ? RunStep(PlaceStep::ShowInStatusLine) : RunSteps<PlaceStep>();
}

void SetMarkedPoint(int32_t lat, int32_t lon) {
    HideMarkCross();
    SetMapCentre(lat, lon);
    ShowMarkCross();
    RunSteps(MarkStep::ClosePointInfo, MarkStep::SelectTrack);
    ShowMarkedPlace();
    RunStep(MarkStep::EnableNearPointButtons);
}

void MarkViewCentre() {
    const GeoPoint centre = ViewCentre();
    SetMarkedPoint(centre.lat, centre.lon);
}

void DrawMarkCross(HDC dc) {
    const auto [x, y] = CrossPixel();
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
    SetCommand(kCmdCentreMap, RecentreOnCross);
    SetCommand(kCmdCentreOnMark, RecentreOnCross);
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
