// The tools that interpret the mouse on the main map, one at a time, and hand the shape drawn to whoever asked for it.
#pragma once

#include <cstdint>
#include <vector>

#include "base/geo/projection.h"
#include "platform/window.h"

// Gets the map's mouse messages, WM_CHAR, and WM_PAINT with the device context in wParam. Null stands for
// MeasureToolProc.
inline WNDPROC gMouseTool = nullptr;
inline HWND gToolResultWindow{};
inline HCURSOR gMapCursor{};  // shown over the map; null or the arrow while no tool waits

// A finished shape is sent to gToolResultWindow as kMsgToolResult: wParam is its letter, and lParam points to its
// data for the time of the call. Both are 0 when the operator gave up.
enum ToolShape : char {
    kShapeLine = 'L',       // ToolCorners
    kShapeRectangle = 'R',  // ToolCorners
    kShapeCircle = 'C',     // ToolCircle
    kShapePolygon = 'P',    // GeoPoints, ended by one with longitude -1; see ToolPoints
    kShapePolyline = 'T',   // the same
};

struct ToolCorners {
    GeoPoint from;  // where the button went down
    GeoPoint to;
};

struct ToolCircle {
    GeoPoint centre;
    int32_t radius;  // metres
};

// The points of a polygon or polyline result, without the end mark.
std::vector<GeoPoint> ToolPoints(LPARAM result);

extern const WNDPROC MeasureToolProc, ZoomRectToolProc, LineToolProc, RectangleToolProc, CircleToolProc;
extern const WNDPROC RectangleToolProcNc;  // answers with kMsgHistoryInRect
LRESULT PolygonToolProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// A polyline; clicks at the edges pan.
LRESULT PolygonCursorToolProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// Whether a tool other than the measuring one waits, which shows in the map's cursor.
bool IsMouseToolWaiting();

// Installs a tool with its cursor and the window that wants the shape. What another tool had begun is dropped.
void BeginMouseTool(WNDPROC tool, HWND resultWindow, HCURSOR cursor);

// Back to measuring and the arrow.
void EndMouseTool();

void SetToolResultWindow(HWND window);
void ClearToolResultWindow(HWND window);  // only when it is this one

// The operator has pressed Esc.
void GiveUpMouseTool();

// Ends the tool that still waits for this window's shape.
void EndMouseToolOf(HWND window);

// After installing one of the two polygon tools: the points that it starts from.
void PresetToolPoints(const std::vector<GeoPoint>& points);

// For a picker: lets the operator drag what was picked with the button that is down, or else with the next press.
// `drop` gets the place where it is released, and is not called after a mere click.
void BeginDragTool(const char* cursor, void (*drop)(int32_t lat, int32_t lon), bool isPressed = true);
