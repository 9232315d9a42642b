// Whether a point lies in a shape or near its line. The letters of the shapes are those of shape_drawing.h.
#pragma once

#include <span>
#include <vector>

#include "base/geo/projection.h"

// The boundary counts as inside. A line is hit from less than five pixels of the main map.
bool HitTestShape(int32_t lat, int32_t lon, char kind, std::span<const GeoPoint> points);

// Metres to the nearest segment; infinite without one.
double DistanceToPolyline(GeoPoint point, std::span<const GeoPoint> points);

// After the polygon tool is installed: when the marked point lies on an edge of this polygon, the tool goes on from
// there. Else it starts afresh.
void ResumePolygonAtNearestEdge(std::vector<GeoPoint> points);
