// What the handles of pens, brushes, fonts, bitmaps and regions stand for.
#pragma once

#include <QBrush>
#include <memory>
#include <variant>
#include <vector>

#include "platform/draw.h"
#include "platform/internal/surface.h"

namespace platform {

constexpr QRgb kOpaque = 0xFF000000;

constexpr QRgb PixelOf(COLORREF color) {
    return qRgb(GetRValue(color), GetGValue(color), GetBValue(color));
}
constexpr COLORREF ColorOfPixel(QRgb pixel) {
    return RGB(qRed(pixel), qGreen(pixel), qBlue(pixel));
}

// How much of each pixel is covered, from 0 to 255.
struct Coverage {
    Coverage() = default;
    Coverage(int w, int h) : width(w), height(h), values(static_cast<size_t>(w) * h) {}
    u8* Row(int y) { return values.data() + static_cast<size_t>(y) * width; }
    const u8* Row(int y) const { return values.data() + static_cast<size_t>(y) * width; }

    int width = 0;
    int height = 0;
    std::vector<u8> values;
};

struct Pen {
    int style = PS_SOLID;
    int width = 1;
    QRgb pixel = kOpaque;
};

struct Brush {
    enum Kind { Hollow, Solid, Hatch, MonoPattern, ColorPattern };
    Kind kind = Solid;
    QRgb pixel = kOpaque;
    QImage tile;  // of a hatch or a monochrome pattern: Format_Mono, the ink being 0
};

class Typeface;

struct Font {
    LOGFONT description;
    std::shared_ptr<Typeface> face;
};

// Monochrome bitmaps too have 32 bits a pixel, black or white. Pictures with clear parts are premultiplied.
struct Bitmap {
    std::shared_ptr<Surface> surface;
    bool monochrome = false;
    Coverage ink[2];  // for DrawMask, sharp and softened; made when first needed
};

constexpr bool IsWhiteBit(QRgb pixel) {
    return qGreen(pixel) >= 128;
}

struct GdiObject {
    std::variant<Pen, Brush, Font, Bitmap> value;
    bool stock = false;
};

HGDIOBJ AddObject(GdiObject object);
std::shared_ptr<GdiObject> FindObject(HGDIOBJ handle);

// Null when the handle is dead or of another kind.
template <class Kind>
std::shared_ptr<Kind> FindAs(HGDIOBJ handle) {
    const std::shared_ptr<GdiObject> object = FindObject(handle);
    Kind* value = object ? std::get_if<Kind>(&object->value) : nullptr;
    return value ? std::shared_ptr<Kind>(object, value) : nullptr;
}

// The bitmap of one pixel that a memory context starts with.
HBITMAP StockBitmap();
HBITMAP AddBitmap(QImage image, bool monochrome);

}  // namespace platform
