// Small drawing services of all map layers.
#include "mapengine/draw/primitives.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <optional>
#include <vector>

#include "base/geo/projection.h"

namespace {

constexpr double kEscapementPerRadian = -572.957795130822;  // the screen's y grows downward
constexpr int kFullEscapement = 3600;
constexpr double kArrowWingAngle = 2.6179938779915;  // 150 degrees

struct FixedAreaStyle {
    int type;                   // -1: any
    std::vector<int> subtypes;  // none: any
    COLORREF outline;
    COLORREF fill;
    AreaTools tools{};
};

FixedAreaStyle gFixedStyles[] = {
    {3, {10}, RGB(0, 255, 0), RGB(0, 102, 0)},           {3, {23, 28, 81, 83, 85}, RGB(0, 51, 0), RGB(0, 153, 0)},
    {3, {31, 33}, RGB(255, 0, 0), RGB(128, 0, 0)},       {3, {36, 37}, RGB(0, 0, 0), RGB(85, 85, 85)},
    {3, {60, 63}, RGB(128, 128, 0), RGB(255, 255, 200)}, {3, {61}, RGB(255, 0, 0), RGB(255, 200, 255)},
    {3, {62}, RGB(153, 28, 128), RGB(255, 28, 128)},     {6, {}, RGB(0, 0, 255), RGB(153, 153, 255)},
    {-1, {}, RGB(102, 51, 0), RGB(204, 153, 51)},
};

int (*gYieldHook)() = nullptr;

bool SystemSpeaksHebrew() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* locale = std::getenv(variable);
        if (locale && *locale) return std::string_view(locale).starts_with("he_");
    }
    return false;
}

HFONT LabelFontAt(int escapement) {
    const LOGFONT font{.lfHeight = 12, .lfWidth = 6, .lfEscapement = escapement, .lfWeight = FW_BOLD};
    return CreateFontIndirect(&font);
}

// None when the line of the text never enters the window.
std::optional<POINT> StartOfText(HDC dc, std::string_view text, double x, double y, double angle, int lowestY,
                                 bool centred) {
    const SIZE size = GetTextExtent(dc, text);
    const double cos = std::cos(angle), sin = std::sin(angle);
    x -= std::trunc((size.cx * cos + 1) / 2);
    y -= std::trunc((size.cx * sin + 1) / 2);

    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    const int lift = centred ? size.cy / 2 : metrics.tmAscent + 2;
    const double rounding = centred ? 0 : 0.5;
    x += std::trunc(lift * sin + rounding);
    y -= std::trunc(lift * cos + rounding);

    if (x < 0) {
        y -= std::trunc(x * std::tan(angle));
        x = 0;
    }
    if (const double inside = std::min<double>(std::max(y, 0.0), lowestY); inside != y) {
        x -= std::trunc((y - inside) * std::tan(std::numbers::pi / 2 - angle));
        y = inside;
    }
    if (!(std::abs(x) < INT32_MAX)) return std::nullopt;
    return POINT{TruncateInt(x), TruncateInt(y)};
}

}  // namespace

bool CreateMapPens() {
    gMapCharSet = SystemSpeaksHebrew() ? HEBREW_CHARSET : DEFAULT_CHARSET;
    for (FixedAreaStyle& style : gFixedStyles) {
        if (!style.tools.pen) style.tools = {CreatePen(PS_SOLID, 0, style.outline), CreateSolidBrush(style.fill)};
    }
    return true;
}

void DeleteMapPens() {
    for (FixedAreaStyle& style : gFixedStyles) {
        DeleteObject(style.tools.pen);
        DeleteObject(style.tools.brush);
        style.tools = {};
    }
}

AreaTools FixedAreaTools(int type, int subtype) {
    return std::ranges::find_if(gFixedStyles,
                                [&](const FixedAreaStyle& style) {
                                    return (style.type < 0 || style.type == type) &&
                                           (style.subtypes.empty() || std::ranges::count(style.subtypes, subtype));
                                })
        ->tools;
}

void SetMapYieldHook(int (*hook)()) {
    gYieldHook = hook;
}

int CheckMapAbort() {
    return gYieldHook ? gYieldHook() : 0;
}

HFONT CreateLabelFont() {
    return LabelFontAt(0);
}

void DrawRotatedText(HDC dc, std::string_view text, int x, int y, double angle, int lowestY, bool centred) {
    const int escapement =
        (TruncateInt(angle * kEscapementPerRadian) % kFullEscapement + kFullEscapement) % kFullEscapement;
    const ScopedObject font(dc, LabelFontAt(escapement));
    const auto start = lowestY >= kTextAtPoint ? POINT{x, y} : StartOfText(dc, text, x, y, angle, lowestY, centred);
    if (start) TextOut(dc, start->x, start->y, text);
}

void FillCircleClipped(HDC dc, double radius, int centreX, int centreY, double upright) {
    constexpr double kMostCorners = 8000;
    if (upright < 0) upright = radius;
    std::vector<POINT> rim(size_t(std::min(kMostCorners, 4 * std::sqrt(std::max(radius, upright)))));
    for (size_t i = 0; i < rim.size(); ++i) {
        const double angle = 2 * std::numbers::pi * i / rim.size();
        rim[i] = {NearestInt(centreX + radius * std::cos(angle)), NearestInt(centreY + upright * std::sin(angle))};
    }
    Polygon(dc, rim.data(), int(rim.size()));
}

void DrawDot(HDC dc, POINT centre, int radius) {
    Ellipse(dc, centre.x - radius, centre.y - radius, centre.x + radius + 1, centre.y + radius + 1);
}

void DrawArrowHead(HDC dc, int x, int y, double angle, int size) {
    const auto corner = [&](double turn) {
        return POINT{TruncateInt(x + std::trunc(size * std::cos(angle + turn))),
                     TruncateInt(y + std::trunc(size * std::sin(angle + turn)))};
    };
    const POINT dart[] = {{x, y}, corner(kArrowWingAngle), corner(0), corner(-kArrowWingAngle)};
    Polygon(dc, dart, std::size(dart));
}
