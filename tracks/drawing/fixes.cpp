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
    RECT view{0, 0, gViewWidth, gViewHeight};
    if (gFollowsInMiddle) {
        const POINT middle{gViewWidth / 2, gViewHeight / 2};
        view = {middle.x - 200, middle.y - 150, middle.x + 200, middle.y + 150};
    }
    return PtInRect(&view, pixel);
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
