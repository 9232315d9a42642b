// Drawing polygons whose pixels may lie far outside the window.
#include "mapengine/draw/polygons.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kPlainLimit = 16384;  // of coordinates and of points, for the platform's own fill

// Where the edges cross a row, from the left, kept between -1 and `right`.
void FindCrossings(std::span<const POINT> points, int y, int right, std::vector<int>& crossings) {
    crossings.clear();
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        const POINT a = points[before], b = points[i];
        if ((a.y >= y) == (b.y >= y)) continue;
        const double x = a.x + std::round((double(y) - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y));
        crossings.push_back(static_cast<int>(std::clamp<double>(x, -1, right)));
    }
    std::ranges::sort(crossings);
}

}  // namespace

std::vector<POINT> ProjectPolygon(const MapView& view, int width, int height, std::span<const GeoPoint> points) {
    std::vector<POINT> pixels;
    pixels.reserve(points.size());
    for (const GeoPoint point : points) {
        const POINT pixel = GeoToScreen(view, width, height, point.lat, point.lon);
        if (pixels.empty() || pixel != pixels.back()) pixels.push_back(pixel);
    }
    return pixels;
}

void DrawPixelPolygon(HDC dc, std::span<const POINT> points) {
    const auto near = [](POINT point) {
        return std::min(point.x, point.y) >= -kPlainLimit && std::max(point.x, point.y) < kPlainLimit;
    };
    if (points.size() < 3) return;
    if (points.size() < kPlainLimit && std::ranges::all_of(points, near)) {
        Polygon(dc, points.data(), static_cast<int>(points.size()));
    } else {
        FillPolygonScan(dc, points);
    }
}

void FillPolygonScan(HDC dc, std::span<const POINT> points) {
    if (points.size() < 3) return;
    RECT clip;
    GetClipBox(dc, &clip);
    const auto [highest, lowest] = std::ranges::minmax(points, {}, &POINT::y);
    {
        const ScopedSelect pen(dc, GetStockObject(NULL_PEN));
        std::vector<int> crossings;
        for (int y = std::max(highest.y, clip.top); y <= std::min(lowest.y, clip.bottom); ++y) {
            FindCrossings(points, y, std::max(clip.right, 0) + 1, crossings);
            for (size_t i = 1; i < crossings.size(); i += 2)
                Rectangle(dc, crossings[i - 1], y - 1, crossings[i] + 1, y + 2);
        }
    }
    DrawClippedOutline(dc, points);
}

// The platform clips lines of any length itself.
void DrawClippedOutline(HDC dc, std::span<const POINT> points) {
    if (points.empty()) return;
    MoveToEx(dc, points.back().x, points.back().y);
    for (const POINT point : points) LineTo(dc, point.x, point.y);
}

RowSpan WidestSpanAtRow(std::span<const POINT> points, int y, int windowWidth) {
    std::vector<int> crossings;
    FindCrossings(points, y, windowWidth + 1, crossings);
    RowSpan widest;
    for (size_t i = 1; i < crossings.size(); i += 2) {
        const int left = crossings[i - 1], right = crossings[i];
        if (right - left + 1 > widest.width) widest = {(left + right) / 2, right - left + 1};
    }
    return widest;
}
