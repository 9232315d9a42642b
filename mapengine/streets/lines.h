// Gathers the lines of one style in pixels, so that each pen draws them all in one call.
#pragma once

#include <span>
#include <vector>

#include "mapengine/address_record.h"
#include "mapengine/streets/street_drawing.h"
#include "platform/draw.h"

// A style's line is one pixel wider than its width code, up to this; a line of that code also gets a centre line.
constexpr int kMaxLineWidth = 3;
constexpr int kCodeOfLineWithCentre = 3;

class StreetLines {
public:
    explicit StreetLines(const StreetDrawing& drawing);

    // What can leave a mark in the rectangle to draw, wide pens included.
    const MapBounds& UpdateBox() const { return updateBox_; }

    // Appends the point unless it is the last one again.
    void Project(GeoPoint point, std::vector<POINT>& pixels) const;

    void Add(std::span<const POINT> pixels);
    // The same with cross ticks.
    void AddRailway(std::span<const POINT> pixels, int tickHalfLength);

    // With smooth edges. The lines stay, for the next pen.
    void Draw(int width, COLORREF colour) const;
    void Clear();

private:
    bool Clip(POINT& from, POINT& to) const;
    void AddSegment(POINT from, POINT to);

    StreetDrawing drawing_;
    MapBounds updateBox_;
    std::vector<POINT> points_;
    std::vector<DWORD> counts_;
};

// Cuts a segment to the rectangle, edges included. False when nothing is left.
bool ClipToRect(POINT& from, POINT& to, const RECT& rect);
