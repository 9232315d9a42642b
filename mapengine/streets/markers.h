// The small things drawn on streets by maps and overlays alike: route shields, one-way arrows, dots, railway ticks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/draw.h"

// The five shields: 1 interstate, 2 national and 3 state highway, 4 rural road, 5 its outline.
constexpr int kRoadShieldCount = 5;
void LoadRoadShields();
void FreeRoadShields();

// 0 by 0 for a kind that has no shield, and while the shields are not loaded.
SIZE RoadShieldSize(int kind);

// Draws the shield around `centre` with the short form of the name in it.
void DrawRoadShield(HDC dc, int kind, POINT centre, std::string_view name);

// The text of a shield: the number in the name, or three initials.
std::string AbbreviateStreetName(std::string_view name);

// With the current pen: two strokes that point along the line from `from` and meet at `tip`.
void DrawOneWayArrow(HDC dc, POINT from, POINT tip);

// The cross ticks of one railway line, 20 pixels apart from the fifth pixel on. Give it the segments in order.
struct RailwayTicks {
    int halfLength = 3;
    double next = 5;  // from the start of the coming segment

    // Appends the two ends of each tick.
    void Add(POINT from, POINT to, std::vector<POINT>& ends);
};
