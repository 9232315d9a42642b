// Installing and ending a mouse tool, and the figure that it shows.
#include "shell/view/mouse_tools.h"

#include <algorithm>
#include <utility>

#include "platform/draw.h"
#include "shell/main_window/main_window.h"
#include "shell/view/map_view.h"
#include "shell/view/operator_notes.h"
#include "shell/view/tool_figure.h"

namespace {

constexpr COLORREF kFigureColor = RGB(0x25, 0x63, 0xEB);
constexpr COLORREF kRimColor = RGB(0xFF, 0xFF, 0xFF);  // keeps the figure visible on any map
constexpr int kFigureWidth = 2, kRimWidth = 4;

RECT gFigureBounds{};  // of the figure on the screen

RECT BoundsOf(const ToolFigure& figure) {
    RECT bounds{};
    for (const POINT& point : figure.line) {
        constexpr int kFar = 100'000;
        const int x = std::clamp(point.x, -kFar, kFar), y = std::clamp(point.y, -kFar, kFar);
        RECT around{x, y, x, y};
        const int reach = kRimWidth + (&point == &figure.line.front() ? figure.radius : 0);
        InflateRect(&around, reach, reach);
        UnionRect(&bounds, &bounds, &around);
    }
    return bounds;
}

void Stroke(HDC dc, const ToolFigure& figure, int width, COLORREF color) {
    ScopedObject pen(dc, CreatePen(PS_SOLID, width, color));
    Polyline(dc, figure.line.data(), static_cast<int>(figure.line.size()));
    const POINT centre = figure.line.front();
    const int radius = figure.radius;
    if (radius) Ellipse(dc, centre.x - radius, centre.y - radius, centre.x + radius + 1, centre.y + radius + 1);
}

void DropWhatWasBegun() {
    ForgetDrag();
    ForgetToolPoints();
    ShowToolFigure({});
    ShowStandingNote("");
    if (GetCapture() == gMainWindow) ReleaseCapture();
}

}  // namespace

void ShowToolFigure(const ToolFigure& figure) {
    const RECT before = std::exchange(gFigureBounds, BoundsOf(figure));
    RECT changed{};
    if (UnionRect(&changed, &before, &gFigureBounds)) InvalidateRect(gMainWindow, &changed, false);
}

void PaintToolFigure(HDC dc, const ToolFigure& figure) {
    gFigureBounds = BoundsOf(figure);
    if (figure.line.empty()) return;
    ScopedDCState state(dc);
    SetSmoothing(dc, true);
    SelectObject(dc, GetStockObject(NULL_BRUSH));
    Stroke(dc, figure, kRimWidth, kRimColor);
    Stroke(dc, figure, kFigureWidth, kFigureColor);
}

void FinishTool(UINT message, char shape, const void* data) {
    EndMouseTool();
    // The receiver may copy the map, which must not show the figure any more.
    UpdateWindow(gMainWindow);
    SendMessage(gToolResultWindow, message, data ? shape : 0, data);
}

// The hourglass of a planned route is no tool: its answer may never come.
bool IsMouseToolWaiting() {
    return gMapCursor && gMapCursor != LoadCursor(IDC_ARROW) && gMapCursor != LoadCursor(IDC_WAIT);
}

void BeginMouseTool(WNDPROC tool, HWND resultWindow, HCURSOR cursor) {
    DropWhatWasBegun();
    gMouseTool = tool;
    SetToolResultWindow(resultWindow);
    gMapCursor = cursor;
    SetCursor(cursor);
}

void EndMouseTool() {
    DropWhatWasBegun();
    gMouseTool = nullptr;
    const HCURSOR toolCursor = std::exchange(gMapCursor, LoadCursor(IDC_ARROW));
    if (GetCursor() == toolCursor) SetCursor(gMapCursor);
}

void GiveUpMouseTool() {
    FinishTool(kMsgToolResult, 0, nullptr);
    NoticeZoomToolReplaced();
}

void SetToolResultWindow(HWND window) {
    gToolResultWindow = window;
}

void ClearToolResultWindow(HWND window) {
    if (gToolResultWindow == window) gToolResultWindow = nullptr;
}

void EndMouseToolOf(HWND window) {
    if (gToolResultWindow == window && IsMouseToolWaiting()) EndMouseTool();
    ClearToolResultWindow(window);
}
