// Polygons as numbers: what lies inside, and how large they are. The last point is joined to the first.
#pragma once

#include <span>

#include "base/geo/projection.h"

// The boundary counts as inside. Edges may cross longitude 0.
bool PointInPolygon(int32_t lat, int32_t lon, std::span<const GeoPoint> points);
bool PointInPixelPolygon(int x, int y, std::span<const POINT> points);

double PolygonArea(std::span<const GeoPoint> points);  // square metres
