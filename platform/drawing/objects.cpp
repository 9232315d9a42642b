// Pens, brushes, the stock objects and the colours of the interface.
#include "platform/drawing/objects.h"

#include <map>

#include "platform/internal/handle_table.h"

using namespace platform;

namespace {

constexpr int kWidestPen = 4096;
constexpr int kHatchSize = 8;

HandleTable<HGDIOBJ, GdiObject>& Objects() {
    static HandleTable<HGDIOBJ, GdiObject> objects;
    return objects;
}

HGDIOBJ AsStock(HGDIOBJ handle) {
    if (const auto object = FindObject(handle)) object->stock = true;
    return handle;
}

HGDIOBJ MakeStockObject(int which) {
    switch (which) {
        case WHITE_BRUSH: return CreateSolidBrush(RGB(255, 255, 255));
        case NULL_BRUSH: return AddObject({Brush{Brush::Hollow}});
        case BLACK_PEN: return CreatePen(PS_SOLID, 1, 0);
        case NULL_PEN: return CreatePen(PS_NULL, 1, 0);
        case DEFAULT_GUI_FONT: return CreateFont(0);
        default: return nullptr;
    }
}

bool OnHatchLine(int style, int x, int y) {
    const bool across = y == kHatchSize / 2, upright = x == kHatchSize / 2;
    const bool falling = x == y, rising = x + y == kHatchSize - 1;
    const bool lines[] = {across, upright, falling, rising, across || upright, falling || rising};
    return lines[style];
}

template <class IsInk>
QImage MonoTile(QSize size, IsInk isInk) {
    QImage tile(size, QImage::Format_Mono);
    tile.setColorCount(2);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x) tile.setPixel(x, y, isInk(x, y) ? 0 : 1);
    return tile;
}

}  // namespace

HGDIOBJ platform::AddObject(GdiObject object) {
    return Objects().Add(std::make_shared<GdiObject>(std::move(object)));
}

std::shared_ptr<GdiObject> platform::FindObject(HGDIOBJ handle) {
    return Objects().Find(handle);
}

HBITMAP platform::StockBitmap() {
    static const HGDIOBJ bitmap = AsStock(CreateBitmap(1, 1, 1, 1, nullptr));
    return static_cast<HBITMAP>(bitmap);
}

QColor platform::ColorOf(HBRUSH handle) {
    const auto brush = FindAs<Brush>(handle);
    return brush && brush->kind != Brush::Hollow ? QColor(brush->pixel) : QColor();
}

HGDIOBJ GetStockObject(int which) {
    static HGDIOBJ stock[DEFAULT_GUI_FONT + 1];
    if (which < 0 || which > DEFAULT_GUI_FONT) return nullptr;
    if (!stock[which]) stock[which] = AsStock(MakeStockObject(which));
    return stock[which];
}

bool DeleteObject(HGDIOBJ handle) {
    const auto object = FindObject(handle);
    if (object && !object->stock) Objects().Remove(handle);
    return object != nullptr;
}

HPEN CreatePen(int style, int width, COLORREF color) {
    width = std::clamp(width, 1, kWidestPen);
    const bool dashed = style >= PS_DASH && style <= PS_DASHDOTDOT;
    if (style < PS_SOLID || style > PS_INSIDEFRAME || (dashed && width > 1)) style = PS_SOLID;
    return static_cast<HPEN>(AddObject({Pen{style, width, PixelOf(color)}}));
}

HBRUSH CreateSolidBrush(COLORREF color) {
    return static_cast<HBRUSH>(AddObject({Brush{Brush::Solid, PixelOf(color)}}));
}

HBRUSH CreateHatchBrush(int style, COLORREF color) {
    if (style < HS_HORIZONTAL || style > HS_DIAGCROSS) return nullptr;
    const QImage tile = MonoTile({kHatchSize, kHatchSize}, [&](int x, int y) { return OnHatchLine(style, x, y); });
    return static_cast<HBRUSH>(AddObject({Brush{Brush::Hatch, PixelOf(color), tile}}));
}

HBRUSH CreatePatternBrush(HBITMAP handle) {
    const auto bitmap = FindAs<Bitmap>(handle);
    if (!bitmap) return nullptr;
    const QImage& image = bitmap->surface->image;
    if (!bitmap->monochrome) return static_cast<HBRUSH>(AddObject({Brush{Brush::ColorPattern, kOpaque, image.copy()}}));
    const QImage tile = MonoTile(image.size(), [&](int x, int y) { return !IsWhiteBit(image.pixel(x, y)); });
    return static_cast<HBRUSH>(AddObject({Brush{Brush::MonoPattern, kOpaque, tile}}));
}

namespace {

QImage MaskTile(const QImage& image, COLORREF color) {
    constexpr int kLeastTile = 32;  // small tiles fill slowly
    const auto repeated = [](int side) { return (kLeastTile + side - 1) / side * side; };
    QImage tile = MonoTile({repeated(image.width()), repeated(image.height())}, [&](int x, int y) {
        return !IsWhiteBit(image.pixel(x % image.width(), y % image.height()));
    });
    tile.setColorTable({qRgb(GetRValue(color), GetGValue(color), GetBValue(color)), 0});
    return tile.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

}  // namespace

HBRUSH CreateMaskBrush(HBITMAP pattern, COLORREF color) {
    const auto bitmap = FindAs<Bitmap>(pattern);
    if (!bitmap) return nullptr;
    // A map asks for the same few for each of its shapes, at every repaint.
    constexpr size_t kMostKept = 256;
    static std::map<std::pair<qint64, COLORREF>, QImage> tiles;
    if (tiles.size() >= kMostKept) tiles.clear();
    QImage& tile = tiles[{bitmap->surface->image.cacheKey(), color}];
    if (tile.isNull()) tile = MaskTile(bitmap->surface->image, color);
    return static_cast<HBRUSH>(AddObject({Brush{Brush::ColorPattern, kOpaque, tile}}));
}

COLORREF GetSysColor(int index) {
    switch (index) {
        case COLOR_WINDOW:
        case COLOR_HIGHLIGHTTEXT: return RGB(255, 255, 255);
        case COLOR_WINDOWTEXT:
        case COLOR_INFOTEXT: return RGB(0x1F, 0x29, 0x37);
        case COLOR_WINDOWFRAME:
        case COLOR_BTNSHADOW: return RGB(0xC5, 0xCB, 0xD3);
        case COLOR_GRAYTEXT: return RGB(0x9C, 0xA3, 0xAF);
        case COLOR_HIGHLIGHT: return RGB(0x25, 0x63, 0xEB);
        case COLOR_INFOBK: return RGB(0xFF, 0xFB, 0xDB);
        default: return RGB(0xF3, 0xF4, 0xF6);
    }
}

HBRUSH GetSysColorBrush(int index) {
    static std::map<int, HGDIOBJ> brushes;
    HGDIOBJ& brush = brushes[index];
    if (!brush) brush = AsStock(CreateSolidBrush(GetSysColor(index)));
    return static_cast<HBRUSH>(brush);
}

COLORREF GetNearestColor(HDC, COLORREF color) {
    return color & 0xFFFFFF;
}
