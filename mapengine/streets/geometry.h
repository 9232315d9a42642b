// Geometry that the drawing and the lookups of all street maps share.
#pragma once

#include <span>

#include "mapengine/address_record.h"
#include "platform/types.h"

// Whether two boxes meet; either may lie across longitude 0.
bool BoxesOverlap(const MapBounds& a, const MapBounds& b);
inline bool BoxIntersectsView(const MapBounds& box, const MapBounds& view) {
    return BoxesOverlap(box, view);
}

// The box that reaches `metres` from a point in every direction.
MapBounds BoxAround(GeoPoint centre, double metres);

// The box that a rectangle of a window's pixels shows.
MapBounds BoxOfPixels(const MapView& view, int width, int height, const RECT& pixels);

// The box around a segment, the short way round the earth.
MapBounds BoxOfSegment(GeoPoint a, GeoPoint b);

// The box around points that lie within half a turn of the first; none around no points.
MapBounds BoxOfWay(std::span<const GeoPoint> points);

enum StreetSide { kLeftSide = 0, kRightSide = 1 };  // looking from the first end to the second

struct SegmentDistance {
    double metres = 0;
    double fraction = 0;  // where the nearest point lies on the segment, 0 to 1
    int side = kLeftSide;
};
SegmentDistance DistanceToSegment(GeoPoint point, GeoPoint first, GeoPoint second);

// Where a house stands whose place on the centre line, along the segment from `first` to `second`, is given.
GeoPoint BesideStreet(GeoPoint place, GeoPoint first, GeoPoint second, int side);
