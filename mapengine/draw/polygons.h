// Drawing polygons whose pixels may lie far outside the window, with the current brush and pen.
#pragma once

#include <span>
#include <vector>

#include "base/geo/projection.h"
#include "platform/draw.h"

// The pixels of the points, without those that repeat the one before.
std::vector<POINT> ProjectPolygon(const MapView& view, int width, int height, std::span<const GeoPoint> points);

// Fills and outlines a polygon of any size in the fastest way; nothing for fewer than three points.
void DrawPixelPolygon(HDC dc, std::span<const POINT> points);

// The same row by row.
void FillPolygonScan(HDC dc, std::span<const POINT> points);
void DrawClippedOutline(HDC dc, std::span<const POINT> points);

// The widest stretch of a row that lies inside the polygon and a window of this width.
struct RowSpan {
    int middle = -10000;
    int width = 0;
};
RowSpan WidestSpanAtRow(std::span<const POINT> points, int y, int windowWidth);
