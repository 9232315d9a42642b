// The mouse tools that collect points click by click, until a double click.
#include "shell/main_window/main_window.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/tool_figure.h"

namespace {

constexpr GeoPoint kEndMark{-1, -1};

std::vector<GeoPoint> gPoints;
POINT gPointer;

ToolFigure Figure(ToolShape shape) {
    ToolFigure figure;
    if (gPoints.empty()) return figure;
    for (const GeoPoint& point : gPoints) figure.line.push_back(MapPixelOf(point.lat, point.lon));
    figure.line.push_back(gPointer);
    if (shape == kShapePolygon) figure.line.push_back(figure.line.front());
    return figure;
}

// What the two tools have in common.
void CollectPoints(ToolShape shape, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_PAINT) return PaintToolFigure(HandleFrom<HDC>(wParam), Figure(shape));
    if (IsDoubleClick(message)) {
        std::vector<GeoPoint> points = gPoints;
        const bool enough = points.size() >= (shape == kShapePolygon ? 3 : 2);
        points.push_back(kEndMark);
        return FinishTool(kMsgToolResult, shape, enough ? points.data() : nullptr);
    }
    if (message != WM_MOUSEMOVE && !IsPress(message)) return;
    gPointer = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    if (IsPress(message)) gPoints.push_back(MapPointAt(gPointer));
    ShowToolFigure(Figure(shape));
}

// Brings the middle of that edge, or that corner, to the middle of the view.
void PanTowards(EdgeZone zone) {
    constexpr POINT kHalvesByZone[] = {{1, 1}, {1, 0}, {1, 2}, {2, 1}, {0, 1}, {2, 0}, {0, 0}, {2, 2}, {0, 2}};
    PanMapTo({gViewWidth * kHalvesByZone[zone].x / 2, gViewHeight * kHalvesByZone[zone].y / 2});
}

}  // namespace

void ForgetToolPoints() {
    gPoints.clear();
}

std::vector<GeoPoint> ToolPoints(LPARAM result) {
    std::vector<GeoPoint> points;
    for (auto* point = reinterpret_cast<const GeoPoint*>(result); point && point->lon >= 0; ++point)
        points.push_back(*point);
    return points;
}

void PresetToolPoints(const std::vector<GeoPoint>& points) {
    const bool closed = gMouseTool == PolygonToolProc;
    if (points.size() < (closed ? 3 : 1)) return;
    gPoints = points;
    gPointer = MapPixelOf(points.back().lat, points.back().lon);
    if (!closed) SetCapture(gMainWindow);
    ShowToolFigure(Figure(closed ? kShapePolygon : kShapePolyline));
}

LRESULT PolygonToolProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (IsPress(message)) SetFocus(window);
    if (message == WM_CHAR && wParam == VK_BACK && !gPoints.empty()) {
        gPoints.pop_back();
        ShowToolFigure(Figure(kShapePolygon));
    }
    CollectPoints(kShapePolygon, message, wParam, lParam);
    return 0;
}

LRESULT PolygonCursorToolProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // While the mouse is captured the main window leaves its edges to the tool.
    const EdgeZone zone = message == WM_PAINT ? kNoEdge : EdgeZoneAt(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
    if (message == WM_MOUSEMOVE) {
        gMapCursor = zone == kNoEdge ? LoadCursor("PolygonCursor") : gEdgePanCursors[zone];
        SetCursor(gMapCursor);
    }
    // Two quick clicks at an edge pan twice; they do not end the line.
    if (zone != kNoEdge && (IsPress(message) || IsDoubleClick(message))) {
        PanTowards(zone);
        return 0;
    }
    if (IsPress(message)) SetCapture(window);
    CollectPoints(kShapePolyline, message, wParam, lParam);
    return 0;
}
