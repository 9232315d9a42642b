// The marks from which tails, trails and histories are drawn.
#include "tracks/drawing/fixes.h"

#include <cmath>

#include "mapengine/draw/primitives.h"
#include "shell/view/main_map.h"
#include "shell/view/reference_map.h"

POINT MapPixel(const PositionFix& fix) {
    return MapPixelOf(fix.latitude, fix.longitude);
}

POINT ReferenceMapPixel(const PositionFix& fix) {
    return GeoToScreen(gReferenceView, gReferenceViewWidth, gReferenceViewHeight, fix.latitude, fix.longitude);
}

bool IsPointInMapView(POINT pixel) {
    const int x = gViewWidth / 2, y = gViewHeight / 2;
    const RECT view = gFollowsInMiddle ? RECT{x - 200, y - 150, x + 200, y + 150} : RECT{0, 0, gViewWidth, gViewHeight};
    return PtInRect(&view, pixel);
}

void DrawFixDot(HDC dc, POINT at, int radius) {
    DrawDot(dc, at, radius);
}

void DrawFixArrow(HDC dc, POINT at, POINT from, POINT to) {
    constexpr int kSize = 10;
    DrawArrowHead(dc, at.x, at.y, std::atan2(double(to.y) - from.y, double(to.x) - from.x), kSize);
}

void DrawLeg(HDC dc, POINT from, POINT to) {
    if (from == to || !ClipSegment(from.x, from.y, to.x, to.y, 0, 0, gViewWidth - 1, gViewHeight - 1)) return;
    const POINT ends[] = {from, to};
    Polyline(dc, ends, 2);
}

HFONT CreateTrackFont(int pixels, int weight) {
    return CreateFont(-pixels, weight, gMapFontFace);
}
