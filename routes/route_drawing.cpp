// The line, the stops and the name of a route.
#include "routes/route_drawing.h"

#include <cmath>

#include "base/geo/projection.h"
#include "mapengine/draw/primitives.h"
#include "model/language.h"
#include "platform/draw.h"
#include "routes/route_file.h"
#include "shell/view/main_map.h"

namespace {

constexpr COLORREF kBlack = RGB(0, 0, 0), kBlue = RGB(0, 0, 255), kRed = RGB(255, 0, 0), kYellow = RGB(255, 255, 0);
constexpr int kMargin = 50;  // beyond the view
constexpr int kPointRadius = 3, kStopRadius = 6, kLabelHeight = 15;
constexpr double kArrowSpacing = 70;  // pixels

bool IsInView(POINT pixel) {
    return pixel.x >= -kMargin && pixel.y >= -kMargin && pixel.x <= gViewWidth + kMargin &&
           pixel.y <= gViewHeight + kMargin;
}

std::vector<POINT> PixelsOf(const std::vector<RoutePoint>& points) {
    std::vector<POINT> pixels;
    for (const RoutePoint& point : points) {
        const POINT pixel = MapPixelOf(point.lat, point.lon);
        if (pixels.empty() || pixel.x != pixels.back().x || pixel.y != pixels.back().y) pixels.push_back(pixel);
    }
    return pixels;
}

// The two ends of each segment, as far as it lies in the view.
std::vector<POINT> VisibleSegments(const std::vector<POINT>& pixels) {
    std::vector<POINT> ends;
    for (size_t i = 1; i < pixels.size(); ++i) {
        POINT from = pixels[i - 1], to = pixels[i];
        if (ClipSegment(from.x, from.y, to.x, to.y, -kMargin, -kMargin, gViewWidth + kMargin, gViewHeight + kMargin))
            ends.insert(ends.end(), {from, to});
    }
    return ends;
}

void DrawSegments(HDC dc, const std::vector<POINT>& ends, int width, COLORREF colour) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, width, colour));
    const std::vector<DWORD> counts(ends.size() / 2, 2);
    PolyPolyline(dc, ends.data(), counts.data(), int(counts.size()));
}

// In the middle of the segments; where those are short, not of each.
void DrawArrows(HDC dc, const std::vector<POINT>& ends, int size) {
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, kRed)), brush(dc, CreateSolidBrush(kRed));
    double sinceLast = kArrowSpacing;
    for (size_t i = 0; i < ends.size(); i += 2) {
        const int across = ends[i + 1].x - ends[i].x, down = ends[i + 1].y - ends[i].y;
        sinceLast += std::hypot(across, down);
        if (sinceLast < kArrowSpacing) continue;
        sinceLast = 0;
        DrawArrowHead(dc, ends[i].x + across / 2, ends[i].y + down / 2, std::atan2(down, across), size);
    }
}

void DrawLabel(HDC dc, int x, int y, const std::string& text) {
    const ScopedObject font(dc, CreateFont(kLabelHeight, FW_BOLD));
    SetTextColor(dc, kBlack);
    SetTextAlign(dc, gHebrew ? TA_CENTER | TA_RTLREADING : TA_CENTER);
    TextOut(dc, x, y, text);
}

}  // namespace

void DrawRouteLine(HDC dc, const std::vector<RoutePoint>& points, COLORREF colour, int arrowSize) {
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    const std::vector<POINT> pixels = PixelsOf(points), ends = VisibleSegments(pixels);
    DrawSegments(dc, ends, 5, kBlack);
    DrawSegments(dc, ends, 3, colour);
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, kBlue)), brush(dc, CreateSolidBrush(kBlue));
    for (const POINT pixel : pixels)
        if (IsInView(pixel)) DrawDot(dc, pixel, kPointRadius);
    DrawArrows(dc, ends, arrowSize);
}

void DrawRouteStop(HDC dc, RoutePoint point, const std::string& label) {
    const POINT pixel = MapPixelOf(point.lat, point.lon);
    if (!IsInView(pixel)) return;
    const ScopedDCState state(dc);
    SetSmoothing(dc, true);
    const ScopedObject pen(dc, CreatePen(PS_SOLID, 1, kBlack)), brush(dc, CreateSolidBrush(kRed));
    DrawDot(dc, pixel, kStopRadius);
    SetBkMode(dc, TRANSPARENT);
    SetTextHalo(dc, RGB(255, 255, 255));
    DrawLabel(dc, pixel.x, pixel.y + kStopRadius + 1, label);
}

void DrawRouteName(HDC dc, RoutePoint point, const std::string& name) {
    const POINT pixel = MapPixelOf(point.lat, point.lon);
    if (!IsInView(pixel)) return;
    const ScopedDCState state(dc);
    SetBkMode(dc, OPAQUE);
    SetBkColor(dc, kYellow);
    DrawLabel(dc, pixel.x, pixel.y - kStopRadius - kLabelHeight - 2, ' ' + name + ' ');
}
