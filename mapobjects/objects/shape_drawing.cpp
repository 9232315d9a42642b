// Shapes with a black border and a pattern in their colour, between whose pixels the map shows.
#include "mapobjects/objects/shape_drawing.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "mapengine/draw/colours.h"
#include "mapengine/draw/primitives.h"
#include "mapengine/draw/symbol_library.h"
#include "mapobjects/symbols/track_symbols.h"
#include "platform/draw.h"
#include "shell/main_window/toggles.h"
#include "shell/ui/scale.h"
#include "shell/view/main_map.h"

namespace {

constexpr int kCircleSymbol = 27;
constexpr int kLabelHeight = -12;

COLORREF Darkened(COLORREF colour, int percent) {
    return RGB(GetRValue(colour) * percent / 100, GetGValue(colour) * percent / 100, GetBValue(colour) * percent / 100);
}

POINT MiddleOf(std::span<const POINT> points) {
    const auto [left, right] = std::ranges::minmax(points, {}, &POINT::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &POINT::y);
    return {std::midpoint(left.x, right.x), std::midpoint(top.y, bottom.y)};
}

void DrawRoundShape(HDC dc, POINT a, POINT b) {
    constexpr double kLargestPlain = 1000;
    const double across = std::abs(double(b.x) - a.x) / 2, down = std::abs(double(b.y) - a.y) / 2;
    if (std::max(across, down) > kLargestPlain)
        return FillCircleClipped(dc, across, std::midpoint(a.x, b.x), std::midpoint(a.y, b.y), down);
    Ellipse(dc, std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x) + 1, std::max(a.y, b.y) + 1);
}

void DrawFigure(HDC dc, char kind, COLORREF colour, int pattern, std::span<const POINT> points) {
    const bool isLine = kind == 'L' || kind == 'T';
    const ScopedObject pen(dc, CreatePen(PS_SOLID, isLine ? GetPatternIndex(pattern) : 1, isLine ? colour : kBlack));
    const ScopedObject brush(dc, CreateFillBrush(isLine ? kHollowPatternCode : pattern, colour));
    const POINT a = points[0], b = points[1];
    const POINT corners[] = {a, {b.x, a.y}, b, {a.x, b.y}};
    const bool wasSmooth = SetSmoothing(dc, true);
    if (kind == 'C') DrawRoundShape(dc, a, b);
    if (kind == 'R') Polygon(dc, corners, 4);
    if (kind == 'P') Polygon(dc, points.data(), int(points.size()));
    if (isLine) Polyline(dc, points.data(), kind == 'L' ? 2 : int(points.size()));
    SetSmoothing(dc, wasSmooth);
}

void DrawLabel(HDC dc, const std::string& label, COLORREF colour, POINT middle) {
    constexpr int kFarOutside = 30'000;
    if (std::abs(i64{middle.x}) > kFarOutside || std::abs(i64{middle.y}) > kFarOutside) return;
    const ScopedDCState state(dc);
    SetTextColor(dc, Darkened(colour, 50));
    SetBkMode(dc, TRANSPARENT);
    SetTextHalo(dc, kWhite);
    const SIZE size = GetTextExtent(dc, label);
    TextOut(dc, middle.x - size.cx / 2, middle.y - size.cy / 2, label);
}

}  // namespace

HFONT CreateShapeFont() {
    return CreateFont(kLabelHeight, FW_BOLD, gMapFontFace);
}

void DrawSymbol(HDC dc, const std::string& label, char kind, COLORREF colour, int pattern,
                std::span<const POINT> points) {
    if (points.size() < 2) return;
    const POINT middle = MiddleOf(kind == 'P' ? points : points.first(2));
    const bool named = gShapeNamesShown == kOptionOn && !label.empty();
    if (kind == 'C' && gCirclesAsSymbols == kOptionOn) {
        constexpr int kBelowSymbol = 20;
        DrawLabelledSymbol(dc, middle.x, middle.y, colour, kCircleSymbol);
        if (named && gMapScale <= gRegionNameMaxScale)
            DrawLabel(dc, label, colour, {middle.x, TruncateInt(double(middle.y) + kBelowSymbol)});
        return;
    }
    DrawFigure(dc, kind, colour, pattern, points);
    if (named && gMapScale < gRegionNameMaxScale) DrawLabel(dc, label, colour, middle);
}

HBRUSH CreateFillBrush(int pattern, COLORREF colour) {
    const HBRUSH brush = CreateMaskBrush(FindPattern(pattern), colour);
    return brush ? brush : static_cast<HBRUSH>(GetStockObject(NULL_BRUSH));
}

int GetPatternIndex(int pattern) {
    return FindPattern(pattern) ? gPatternCodeMap[pattern] : 0;
}

void DrawPatternSample(const DRAWITEMSTRUCT& item, COLORREF colour, int pattern, bool isLine) {
    constexpr int kInset = 5;
    RECT box = item.rcItem;
    FillSolidRect(item.hDC, box, GetSysColor(item.itemState & ODS_SELECTED ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    InflateRect(&box, -2, -2);
    FillSolidRect(item.hDC, box, GetSysColor(COLOR_WINDOW));
    InflateRect(&box, 2 - kInset, 2 - kInset);
    const int level = std::midpoint(box.top, box.bottom);
    const POINT ends[] = {{box.left, isLine ? level : box.top}, {box.right - 1, isLine ? level : box.bottom - 1}};
    DrawFigure(item.hDC, isLine ? 'L' : 'R', colour, pattern, ends);
    if (item.itemState & ODS_FOCUS) DrawFocusRect(item.hDC, &item.rcItem);
}

void ToggleShapeNames() {
    ToggleOption(gShapeNamesShown, kCmdShapeNames);
    RedrawMap();
}

void ToggleCircleSymbols() {
    ToggleOption(gCirclesAsSymbols, kCmdCirclesAsSymbols);
    NoteSettingsChanged();
    RedrawMap();
}
