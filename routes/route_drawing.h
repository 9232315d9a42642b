// Routes on the main map.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"
#include "routes/route_file.h"

// The points as blue discs, joined by a line of the colour with a black rim, and red arrowheads along it.
void DrawRouteLine(HDC dc, const std::vector<RoutePoint>& points, COLORREF colour, int arrowSize);

// A red disc, with the label centred below it.
void DrawRouteStop(HDC dc, RoutePoint point, const std::string& label);

// A text on a yellow ground, above the point.
void DrawRouteName(HDC dc, RoutePoint point, const std::string& name);
