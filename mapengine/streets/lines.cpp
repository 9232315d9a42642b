// Clips, joins and draws the lines of streets.
#include "mapengine/streets/lines.h"

#include "mapengine/streets/geometry.h"
#include "mapengine/streets/markers.h"

namespace {

// A wide street shows although its centre line lies outside, and a cut end must not be seen.
constexpr int kMargin = 48;

RECT WithMargin(const RECT& rect) {
    return {rect.left - kMargin, rect.top - kMargin, rect.right + kMargin, rect.bottom + kMargin};
}

}  // namespace

bool ClipToRect(POINT& from, POINT& to, const RECT& rect) {
    const auto inside = [&](POINT p) {
        return p.x >= rect.left && p.x <= rect.right && p.y >= rect.top && p.y <= rect.bottom;
    };
    if (inside(from) && inside(to)) return true;
    return ClipSegment(from.x, from.y, to.x, to.y, rect.left, rect.top, rect.right, rect.bottom);
}

StreetLines::StreetLines(const StreetDrawing& drawing)
    : drawing_(drawing),
      updateBox_(BoxOfPixels(drawing.view, drawing.width, drawing.height, WithMargin(drawing.update))) {}

void StreetLines::Project(GeoPoint point, std::vector<POINT>& pixels) const {
    const POINT pixel = GeoToScreen(drawing_.view, drawing_.width, drawing_.height, point.lat, point.lon);
    if (pixels.empty() || pixels.back() != pixel) pixels.push_back(pixel);
}

bool StreetLines::Clip(POINT& from, POINT& to) const {
    return ClipToRect(from, to, WithMargin({0, 0, drawing_.width, drawing_.height}));
}

void StreetLines::AddSegment(POINT from, POINT to) {
    if (points_.empty() || points_.back() != from) {
        points_.push_back(from);
        counts_.push_back(1);
    }
    points_.push_back(to);
    ++counts_.back();
}

void StreetLines::Add(std::span<const POINT> pixels) {
    for (size_t i = 1; i < pixels.size(); ++i) {
        POINT from = pixels[i - 1], to = pixels[i];
        if (Clip(from, to)) AddSegment(from, to);
    }
}

void StreetLines::AddRailway(std::span<const POINT> pixels, int tickHalfLength) {
    Add(pixels);
    RailwayTicks ticks{tickHalfLength};
    std::vector<POINT> ends;
    for (size_t i = 1; i < pixels.size(); ++i) {
        POINT from = pixels[i - 1], to = pixels[i];
        if (Clip(from, to)) ticks.Add(from, to, ends);
    }
    for (size_t i = 1; i < ends.size(); i += 2) AddSegment(ends[i - 1], ends[i]);
}

void StreetLines::Draw(int width, COLORREF colour) const {
    if (counts_.empty()) return;
    const ScopedObject pen(drawing_.dc, CreatePen(PS_SOLID, width, colour));
    const bool smoothBefore = SetSmoothing(drawing_.dc, true);
    PolyPolyline(drawing_.dc, points_.data(), counts_.data(), counts_.size());
    SetSmoothing(drawing_.dc, smoothBefore);
}

void StreetLines::Clear() {
    points_.clear();
    counts_.clear();
}
