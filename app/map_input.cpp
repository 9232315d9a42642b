// The mouse and the keyboard on the main map: panning at the edges, marking, the mouse tool, and help on resting.
#include "app/map_input.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "alerts/regions/editor.h"
#include "alerts/regions/map.h"
#include "app/events.h"
#include "app/map_tips.h"
#include "mapobjects/objects/editors.h"
#include "mapobjects/points/named_points.h"
#include "mapobjects/points/parked_trailers.h"
#include "model/language.h"
#include "model/options.h"
#include "platform/controls.h"
#include "requests/plugins/lifecycle.h"
#include "routes/editor/route_editor.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/notes.h"
#include "shell/ui/tool_bar.h"
#include "shell/ui/window_helpers.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "tracks/controls/controls.h"
#include "tracks/controls/track_menu.h"
#include "unitcommands/dispatch/tickets.h"

namespace {

constexpr int kToolBarHelpTicks = 10, kTrackButtonHelpTicks = 1;  // see gRestedTicks
constexpr int kEdgeHelpTexts = 986;                               // plus the zone
constexpr WPARAM kBothButtons = MK_LBUTTON | MK_RBUTTON;

bool IsFurtherThan(POINT a, POINT b, int pixels) {
    return std::abs(a.x - b.x) > pixels || std::abs(a.y - b.y) > pixels;
}

bool IsOnMap(POINT point) {
    return point.x >= 0 && point.x < gViewWidth && point.y >= 0 && point.y < gViewHeight;
}

void ToTool(UINT message, WPARAM wParam, LPARAM lParam) {
    if (!gMouseTool) gMouseTool = MeasureToolProc;
    gMouseTool(gMainWindow, message, wParam, lParam);
}

bool IsCaptured() {
    return GetCapture() == gMainWindow;
}

// While only the measuring tool waits, a press may drag what lies there, or ask about it. False when it does not.
bool OfferRightPress(POINT point) {
    if (IsCaptured() || IsMouseToolWaiting()) return false;
    gClickedPixel = point;
    const auto takes = [point](void (*pick)(int, int)) {
        pick(point.x, point.y);
        return gMouseTool && gMouseTool != MeasureToolProc;
    };
    return (!gNearestTrackOption && takes(PickIconForDrag)) || takes(OfferQueryMenu) ||
           (gDragAlertRegion == kOptionOn && takes(PickAlertCircleForDrag));
}

// The point moved onto the edge, or into the corner, of its zone.
POINT EdgeTarget(EdgeZone zone, POINT point) {
    if (zone == kNorth || zone == kNorthEast || zone == kNorthWest) point.y = 0;
    if (zone == kSouth || zone == kSouthEast || zone == kSouthWest) point.y = gViewHeight;
    if (zone == kWest || zone == kNorthWest || zone == kSouthWest) point.x = 0;
    if (zone == kEast || zone == kNorthEast || zone == kSouthEast) point.x = gViewWidth;
    return point;
}

bool PanFromEdge(POINT point) {
    const EdgeZone zone = IsCaptured() ? kNoEdge : EdgeZoneAt(point.x, point.y);
    if (zone != kNoEdge) PanMapTo(EdgeTarget(zone, point));
    return zone != kNoEdge;
}

void OnMouseMove(POINT point, WPARAM keys, LPARAM lParam) {
    if (IsFurtherThan(point, gHoverPoint, 2)) HideRFTooltip();
    NoticeZoomToolReplaced();
    if (!IsCaptured()) {
        const EdgeZone zone = keys & kBothButtons ? kNoEdge : EdgeZoneAt(point.x, point.y);
        SetCursor(zone == kNoEdge && gMapCursor ? gMapCursor : gEdgePanCursors[zone]);
        if (zone != kNoEdge) return;
    }
    ToTool(WM_MOUSEMOVE, keys, lParam);
}

// Returns whether the point became the marked point.
bool Mark(POINT point, bool rightButton) {
    gRightButtonClick = rightButton;
    gClickedPixel = point;
    if (!IsOnMap(point)) return false;
    if (AskRoutePointData()) {
        // A dialog took the release that the tool waits for.
        if (IsCaptured()) ToTool(rightButton ? WM_RBUTTONUP : WM_LBUTTONUP, 0, MAKELPARAM(point.x, point.y));
        return false;
    }
    const GeoPoint place = MapPointAt(point);
    SetMarkedPoint(place.lat, place.lon);
    // Not for a mark that a command or an alarm moves.
    SelectLoneTrackAtMark();
    OnMapClick();
    PlacePendingTrailer();
    if (!rightButton) SendMissionTo(place);
    UpdatePathDistance(place.lat, place.lon);
    return true;
}

void OnButtonDown(UINT message, POINT point, WPARAM keys, LPARAM lParam) {
    const bool right = message == WM_RBUTTONDOWN;
    SetFocus(gMainWindow);
    if (right && gZoomToolSelectsUnits) EndZoomTool();
    if (PanFromEdge(point)) return;

    const bool wasCaptured = IsCaptured(), draws = IsMouseToolWaiting();
    if (!right || !OfferRightPress(point)) ToTool(message, keys, lParam);
    if (draws || wasCaptured || (keys & kBothButtons) == kBothButtons || !Mark(point, right)) return;
    if (!right) {
        OnLeftClick();
    } else if (!IsMouseToolWaiting() && OnRightClick() && IsCaptured()) {
        ToTool(WM_RBUTTONUP, 0, lParam);  // the menu took the release that the tool waits for
    }
}

void TakeDoubleClick(UINT message, POINT point, WPARAM keys, LPARAM lParam) {
    if (PanFromEdge(point)) return;
    const bool finishesShape = IsMouseToolWaiting();
    ToTool(message, keys, lParam);
    if (!finishesShape) OnDoubleClick();
}

// A click at the pointer that selects no stop and no track.
void OnEnterKey() {
    POINT point{};
    GetCursorPos(&point);
    ScreenToClient(gMainWindow, &point);
    if (!IsOnMap(point) || PanFromEdge(point)) return;
    const bool draws = IsMouseToolWaiting();
    ToTool(WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(point.x, point.y));
    if (!draws && Mark(point, false)) {
        SelectRegionAtMark();
        NoteMarkInRegionEditor();
    }
    ToTool(WM_LBUTTONUP, 0, MAKELPARAM(point.x, point.y));
}

void CentreToPut(GeoPoint place, POINT pixel) {
    const int32_t lat = TruncateInt(place.lat + (pixel.y - gViewHeight / 2.0) * gMainView.latUnitsPerPixel);
    MapView view = gMainView;
    SetViewScaleMetres(view, gViewWidth, gViewHeight, lat, place.lon);
    RecentreMap(lat, WrapLongitude(int64_t(place.lon - (pixel.x - gViewWidth / 2.0) * view.lonUnitsPerPixel)));
}

// Zooms around the pointer. Touch pads send a notch in many small pieces.
void OnWheel(int turned, POINT pointer) {
    static int pending = 0;
    ScreenToClient(gMainWindow, &pointer);
    if (IsCaptured() || !IsOnMap(pointer)) return;
    pending += turned;
    if (std::abs(pending) < WHEEL_DELTA) return;

    // Near the poles the view cannot keep the place under the pointer, so a run of notches keeps the place itself.
    static GeoPoint place, underPointer;
    if (MapPointAt(pointer) != underPointer) place = MapPointAt(pointer);
    RunCommand(std::exchange(pending, 0) > 0 ? kCmdZoomIn : kCmdZoomOut);
    if (gViewHeight * gMainView.latUnitsPerPixel < 2 * kViewLatitudeLimit) CentreToPut(place, pointer);
    underPointer = MapPointAt(pointer);
}

void ShowMapHelp(POINT screenPoint) {
    gHoverPoint = screenPoint;
    ScreenToClient(gMainWindow, &gHoverPoint);
    if (!IsOnMap(gHoverPoint) || IsCaptured() || !IsWindowEnabled(gMainWindow)) return;
    if (const EdgeZone zone = EdgeZoneAt(gHoverPoint.x, gHoverPoint.y); zone != kNoEdge) {
        ShowPostItMessage(LoadResString(kEdgeHelpTexts + zone), gMainWindow);
    } else {
        ShowStreetNameTip(gHoverPoint);
        ShowTrackTip(gHoverPoint);
        ShowStopNameTip(gHoverPoint);
    }
}

// The control of a panel that is the window or holds it; null when the window lies elsewhere.
HWND ControlOf(HWND panel, HWND window) {
    while (window && GetParent(window) != panel) window = GetParent(window);
    return panel ? window : nullptr;
}

}  // namespace

void LoadEdgePanCursors() {
    constexpr const char* kNames[] = {IDC_ARROW,         "NorthCursor",     "SouthCursor",
                                      "EastCursor",      "WestCursor",      "NorthEastCursor",
                                      "NorthWestCursor", "SouthEastCursor", "SouthWestCursor"};
    for (size_t zone = 0; zone < gEdgePanCursors.size(); ++zone) gEdgePanCursors[zone] = LoadCursor(kNames[zone]);
}

bool HandleMapInput(UINT message, WPARAM wParam, LPARAM lParam) {
    const POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    switch (message) {
        case WM_SETCURSOR: return HandleFrom<HWND>(wParam) == gMainWindow;  // the move that follows sets it
        case WM_MOUSEMOVE: OnMouseMove(point, wParam, lParam); return true;
        case WM_LBUTTONDOWN:
        case WM_RBUTTONDOWN: OnButtonDown(message, point, wParam, lParam); return true;
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDBLCLK: TakeDoubleClick(message, point, wParam, lParam); return true;
        case WM_LBUTTONUP:
        case WM_RBUTTONUP: ToTool(message, wParam, lParam); return true;
        case WM_CHAR: ToTool(message, wParam, lParam); return true;
        case WM_MOUSEWHEEL: OnWheel(GET_WHEEL_DELTA_WPARAM(wParam), point); return true;
        case WM_MOUSEHOVER:
            gHoverPoint = point;
            ShowPluginContextInfo(point);
            return true;
        case WM_MOUSELEAVE: HideRFTooltip(); return true;
        case WM_KEYDOWN:
            if (wParam == VK_RETURN) OnEnterKey();
            MoveCursorByArrowKey(gMainWindow, static_cast<int>(wParam));
            return true;
        case WM_KEYUP: ResetArrowStep(); return true;
    }
    return false;
}

void WatchRestingPointer() {
    static POINT last{-1, -1};
    static bool helpShown = false;  // then the neighbouring buttons explain themselves at once

    DestroyOrphanedPostIt();
    POINT pointer{};
    GetCursorPos(&pointer);
    gRestedTicks = pointer == last ? std::min(gRestedTicks, kMapTipTicks) + 1 : 0;
    // A tip is watched for as long as it is shown: it must not lie over a window that opens under the pointer.
    if (gRestedTicks > kMapTipTicks && !gPostItWindow) return;
    if (IsFurtherThan(pointer, last, 3)) DestroyPostIt();
    last = pointer;

    const HWND under = WindowFromPoint(pointer);
    if (const HWND button = ControlOf(gToolBarWindow, under)) {
        helpShown |= gRestedTicks >= kToolBarHelpTicks;
        if (helpShown && !SendMessage(button, CB_GETDROPPEDSTATE)) ShowControlHelp(button);
    } else if (const HWND trackButton = ControlOf(gTrackControlsWindow, under)) {
        helpShown |= gRestedTicks >= kTrackButtonHelpTicks;
        if (helpShown) ShowControlHelp2(trackButton);
    } else {
        helpShown = false;
        if (under != gMainWindow && under != gPostItWindow) DestroyPostIt();
        if (under == gMainWindow && gRestedTicks == kMapTipTicks) ShowMapHelp(pointer);
    }
}
