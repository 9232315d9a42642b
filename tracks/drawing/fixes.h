// What live tracks and replays share on the main map: the pixel of a fix, the marks along a way, the label font.
#pragma once

#include <cstdint>

#include "model/track_types.h"
#include "platform/types.h"

constexpr uint8_t kJoinFixes = 2;

// No mark reaches further from its pixel.
constexpr int kMarkReach = 12;

POINT MapPixel(const PositionFix& fix);
POINT ReferenceMapPixel(const PositionFix& fix);

// Too near each other for a symbol to move.
constexpr bool AreAtOnePixel(POINT a, POINT b) {
    constexpr int64_t kStandingPixels = 5;
    const int64_t x = int64_t{a.x} - b.x, y = int64_t{a.y} - b.y;
    return x <= kStandingPixels && -x <= kStandingPixels && y <= kStandingPixels && -y <= kStandingPixels;
}
// Where that map draws the symbol of a track with a fix. Steps too small to see leave it in its place.
inline const PositionFix& SymbolFix(const TrackActivity& activity, POINT (*pixel)(const PositionFix&) = MapPixel) {
    const PositionFix& current = activity.recentFixes[activity.recentIndex];
    return AreAtOnePixel(pixel(activity.shownFix), pixel(current)) ? activity.shownFix : current;
}

// The map follows a vehicle as soon as it leaves a box in the middle, not only when it leaves the map.
inline bool gFollowsInMiddle = false;
// Whether the map need not move to show a followed vehicle at this pixel.
bool IsPointInMapView(POINT pixel);

// Whether the pixel lies in the rectangle or at most `margin` outside.
constexpr bool IsNearRect(POINT pixel, RECT rect, int margin) {
    InflateRect(&rect, margin, margin);
    return PtInRect(&rect, pixel);
}

constexpr int kFixDotRadius = 2;
// Both draw with the current pen and brush.
void DrawFixArrow(HDC dc, POINT at, POINT from, POINT to);  // points the way from `from` to `to`
void DrawLeg(HDC dc, POINT from, POINT to);                 // cut at the edges of the main map

// The caller deletes it.
HFONT CreateTrackFont(int pixels, int weight = 0);
