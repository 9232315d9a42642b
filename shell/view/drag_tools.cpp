// The mouse tools that take one drag: measuring, zooming, line, rectangle, circle, and moving a picked thing.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/scan.h"
#include "model/language.h"
#include "model/options.h"
#include "shell/main_window/commands.h"
#include "shell/main_window/main_window.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"
#include "shell/view/map_view.h"
#include "shell/view/mouse_tools.h"
#include "shell/view/operator_notes.h"
#include "shell/view/tool_figure.h"

namespace {

constexpr int kLongDistanceText = 510, kRadiusText = 511, kShortDistanceText = 697;
constexpr int kDeadZone = 5;  // pixels; a hand that only clicks moves less

struct Drag {
    POINT from{};
    POINT to{};
    bool moved = false;
    GeoPoint origin{};  // the place under `from`; the map may move below a drag

    ToolCorners Corners() const { return {origin, MapPointAt(to)}; }
    int Length() const { return NearestInt(std::hypot(to.x - from.x, to.y - from.y)); }
};

struct DragTool {
    ToolFigure (*figure)(const Drag&);
    void (*onMove)(const Drag&);     // may be null
    void (*onRelease)(const Drag&);  // may be null
    int deadZone = kDeadZone;
};

const DragTool* gDragging;  // the tool whose press is under way
Drag gDrag;

const char* gDragCursor;
void (*gDrop)(int32_t lat, int32_t lon);

ToolFigure NoFigure(const Drag&) {
    return {};
}
ToolFigure LineFigure(const Drag& drag) {
    return {{drag.from, drag.to}};
}
ToolFigure CircleFigure(const Drag& drag) {
    return {{drag.from, drag.to}, drag.Length()};
}
ToolFigure RectangleFigure(const Drag& drag) {
    return {{drag.from, {drag.to.x, drag.from.y}, drag.to, {drag.from.x, drag.to.y}, drag.from}};
}

void StartDrag(const DragTool& tool, HWND window, POINT point) {
    gDragging = &tool;
    gDrag = {.from = point, .to = point, .origin = MapPointAt(point)};
    SetCapture(window);
}

void StopDrag() {
    ForgetDrag();
    ShowToolFigure({});
    ReleaseCapture();
}

void MoveDrag(const DragTool& tool, POINT point) {
    const int reach = std::max(std::abs(point.x - gDrag.from.x), std::abs(point.y - gDrag.from.y));
    if (point == gDrag.to || (!gDrag.moved && reach < tool.deadZone)) return;
    gDrag.to = point;
    gDrag.moved = true;
    ShowToolFigure(tool.figure(gDrag));
    if (tool.onMove) tool.onMove(gDrag);
}

LRESULT RunDragTool(const DragTool& tool, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (gDragging == &tool && MapPointAt(gDrag.from) != gDrag.origin)
        gDrag.from = MapPixelOf(gDrag.origin.lat, gDrag.origin.lon);
    const POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    if (gDragging != &tool) {
        if (IsPress(message)) StartDrag(tool, window, point);
    } else if (message == WM_PAINT) {
        if (gDrag.moved) PaintToolFigure(HandleFrom<HDC>(wParam), tool.figure(gDrag));
    } else if (message == WM_MOUSEMOVE) {
        // Without a button the release went elsewhere, to a menu or a message box.
        if (wParam & (MK_LBUTTON | MK_RBUTTON))
            MoveDrag(tool, point);
        else
            StopDrag();
    } else if (IsRelease(message)) {
        const Drag drag = gDrag;
        StopDrag();
        if (tool.onRelease) tool.onRelease(drag);
    }
    return 0;
}

double MetresOf(const ToolCorners& ends) {
    return GeoDistance(ends.from.lat, ends.from.lon, ends.to.lat, ends.to.lon);
}

void TellDistance(const Drag& drag) {
    constexpr double kFeetPerMetre = 3.3;
    const ToolCorners ends = drag.Corners();
    const double metres = MetresOf(ends), miles = metres / kMetresPerScaleMile;
    const std::string distance =
        miles < 0.1 ? Format(LoadResString(kShortDistanceText), int(metres * kFeetPerMetre), int(metres))
                    : Format(LoadResString(kLongDistanceText), miles, metres * 0.001);
    const int bearing = BearingBetween(ends.from.lat, ends.from.lon, ends.to.lat, ends.to.lon);
    constexpr char kRightToLeftMark = '\xFE';  // keeps the full stop at the end of its Hebrew sentence
    PostMainWindowText(distance + kRightToLeftMark + Format("  bearing = %d\xB0", bearing), kTransientMessage);
}

void TellRadius(const Drag& drag) {
    PostIncomingMessage(Format(LoadResString(kRadiusText), MetresOf(drag.Corners())), kTransientMessage);
}

template <UINT Message, ToolShape Shape>
void SendCorners(const Drag& drag) {
    const ToolCorners corners = drag.Corners();
    FinishTool(Message, Shape, drag.moved ? &corners : nullptr);
}

void SendCircle(const Drag& drag) {
    const ToolCircle circle{drag.origin, PixelsToMetres(gMainView, gViewWidth, gViewHeight, drag.Length())};
    FinishTool(kMsgToolResult, kShapeCircle, drag.moved ? &circle : nullptr);
}

void Zoom(const Drag& drag) {
    const double width = std::abs(drag.to.x - drag.from.x), height = std::abs(drag.to.y - drag.from.y);
    const bool framed = width >= 2 && height >= 2;
    if (framed || gZoomToolSticky) {
        const auto [a, b] = framed ? drag.Corners() : ToolCorners{drag.origin, drag.origin};
        ZoomMapOn({std::midpoint(a.lat, b.lat), WrapLongitude(a.lon + LongitudeDifference(a.lon, b.lon) / 2)},
                  framed ? gMapScale * std::max(width / gViewWidth, height / gViewHeight) : gMapScale / gZoomFactor,
                  MarkedBy::Pan);
    }
    const bool selects = gZoomToolSelectsUnits && (framed || gZoomToolSticky);
    if (selects || !gZoomToolSticky) EndZoomTool();
    if (selects) RunCommand(kCmdMessageUnitsInView);
}

void ShowDragCursor(const Drag&) {
    gMapCursor = LoadCursor(gDragCursor);
    SetCursor(gMapCursor);
}

void Drop(const Drag& drag) {
    EndMouseTool();
    const RECT map{0, 0, gViewWidth, gViewHeight};  // beside it he would not see where the thing has gone
    const GeoPoint place = MapPointAt(drag.to);
    if (drag.moved && PtInRect(&map, drag.to)) gDrop(place.lat, place.lon);
}

constexpr DragTool kMeasureTool{LineFigure, TellDistance, nullptr};
constexpr DragTool kZoomTool{RectangleFigure, nullptr, Zoom, 0};
constexpr DragTool kLineTool{LineFigure, nullptr, SendCorners<kMsgToolResult, kShapeLine>};
constexpr DragTool kRectangleTool{RectangleFigure, nullptr, SendCorners<kMsgToolResult, kShapeRectangle>};
constexpr DragTool kHistoryRectangleTool{RectangleFigure, nullptr, SendCorners<kMsgHistoryInRect, kShapeRectangle>};
constexpr DragTool kCircleTool{CircleFigure, TellRadius, SendCircle};
constexpr DragTool kMoveTool{NoFigure, ShowDragCursor, Drop};

template <const DragTool& Tool>
LRESULT DragToolProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return RunDragTool(Tool, window, message, wParam, lParam);
}

LRESULT MoveToolProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (gDragging != &kMoveTool && !IsPress(message) && !IsDoubleClick(message)) return 0;
    if (!IsDoubleClick(message)) RunDragTool(kMoveTool, window, message, wParam, lParam);
    if (gMouseTool == MoveToolProc && (IsDoubleClick(message) || gDragging != &kMoveTool)) EndMouseTool();
    return 0;
}

}  // namespace

void ForgetDrag() {
    gDragging = nullptr;
}

const WNDPROC MeasureToolProc = DragToolProc<kMeasureTool>, ZoomRectToolProc = DragToolProc<kZoomTool>,
              LineToolProc = DragToolProc<kLineTool>, RectangleToolProc = DragToolProc<kRectangleTool>,
              RectangleToolProcNc = DragToolProc<kHistoryRectangleTool>, CircleToolProc = DragToolProc<kCircleTool>;

void BeginDragTool(const char* cursor, void (*drop)(int32_t lat, int32_t lon), bool isPressed) {
    gDragCursor = cursor;
    gDrop = drop;
    gMouseTool = MoveToolProc;
    isPressed ? StartDrag(kMoveTool, gMainWindow, gClickedPixel) : ShowDragCursor({});
}
