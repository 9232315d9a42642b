// Inside the mouse tools: the figure that follows the pointer. It is a layer of the map, so it survives every repaint.
#pragma once

#include <vector>

#include "platform/window.h"

struct ToolFigure {
    std::vector<POINT> line;
    int radius = 0;  // of a circle around the line's first point
};

// Asks for the repaint that replaces the figure on the map; an empty one takes it away.
void ShowToolFigure(const ToolFigure& figure);

// For that repaint, and any other.
void PaintToolFigure(HDC dc, const ToolFigure& figure);

// The two buttons mean the same to every tool.
inline bool IsPress(UINT message) {
    return message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN;
}
inline bool IsRelease(UINT message) {
    return message == WM_LBUTTONUP || message == WM_RBUTTONUP;
}
inline bool IsDoubleClick(UINT message) {
    return message == WM_LBUTTONDBLCLK || message == WM_RBUTTONDBLCLK;
}

// Ends the tool, then hands its shape to gToolResultWindow; without data, that the operator gave up.
void FinishTool(UINT message, char shape, const void* data);

// Each family of tools forgets what was begun.
void ForgetDrag();
void ForgetToolPoints();
