// A device context from inside. Lines, fills, copies and texts are written straight into its pixels, which is exact and
// fast; polygons, round shapes and patterns go through a QPainter on the same pixels.
#pragma once

#include <QPainter>
#include <optional>
#include <span>

#include "platform/drawing/objects.h"

namespace platform {

// How a source pixel is combined with the one that is there.
enum class Mix { Copy, And, Or, Xor, NotTarget, White };

constexpr QRgb Mixed(Mix mix, QRgb source, QRgb target) {
    switch (mix) {
        case Mix::Copy: return source;
        case Mix::And: return kOpaque | (source & target);
        case Mix::Or: return kOpaque | source | target;
        case Mix::Xor: return kOpaque | (source ^ target);
        case Mix::NotTarget: return kOpaque | ~target;
        default: return 0xFFFFFFFF;
    }
}

// So many 255ths of the source over the target.
constexpr QRgb Blended(QRgb source, QRgb target, unsigned cover) {
    const unsigned part = cover + (cover >> 7), rest = 256 - part;
    const QRgb redBlue = ((source & 0xFF00FF) * part + (target & 0xFF00FF) * rest) >> 8;
    const QRgb alphaGreen = (source >> 8 & 0xFF00FF) * part + (target >> 8 & 0xFF00FF) * rest;
    return (redBlue & 0xFF00FF) | (alphaGreen & 0xFF00FF00);
}

template <class Kind>
struct Selected {
    HGDIOBJ handle = nullptr;
    std::shared_ptr<Kind> object;
    Kind* operator->() const { return object.get(); }
};

// What SaveDC keeps.
struct DcState {
    Selected<Pen> pen;
    Selected<Brush> brush;
    Selected<Font> font;
    COLORREF textColor = 0;
    COLORREF backColor = 0xFFFFFF;
    COLORREF haloColor = CLR_INVALID;
    int backMode = OPAQUE;
    int rop = R2_COPYPEN;
    int stretchMode = COLORONCOLOR;
    UINT textAlign = 0;
    bool smoothing = false;
    POINT windowOrigin{}, brushOrigin{}, position{};
    std::optional<QRegion> clip;  // in pixels of the surface
};

class Dc : public DcState {
public:
    // Draws on this surface from now on, within `limit`.
    void Attach(std::shared_ptr<Surface> target, const QRegion& limit);
    void ClipChanged();
    void Close();

    const QImage& Image() const { return view_; }
    bool IsMonochrome() const { return bitmap.object && bitmap->monochrome; }
    const QRegion& Visible() const { return visible_; }
    QRgb* Row(int y) const { return pixels_ + static_cast<ptrdiff_t>(y) * stride_; }

    // From the caller's coordinates to pixels of the surface, kept where sums and differences cannot overflow.
    QPoint ToPixel(i64 x, i64 y) const;
    QRect ToPixels(i64 left, i64 top, i64 right, i64 bottom) const;  // the edges in any order
    QRect ToPixels(const RECT& rect) const;                          // empty for an inverted one

    Mix PenMix() const;
    bool IsSmooth() const { return smoothing && rop == R2_COPYPEN; }

    // Calls draw(part) for each rectangle of the area that may be drawn on.
    template <class Draw>
    void ForEachVisiblePart(const QRect& area, Draw draw) {
        for (const QRect& rect : parts_) {
            const QRect part(QPoint(std::max(rect.left(), area.left()), std::max(rect.top(), area.top())),
                             QPoint(std::min(rect.right(), area.right()), std::min(rect.bottom(), area.bottom())));
            if (part.isEmpty()) continue;
            Touch(part);
            draw(part);
        }
    }

    // The painter, without pen or brush, ready to draw within `area`; null when none of that can be seen.
    QPainter* Painter(const QRect& area, Mix mix, bool smooth);

    Selected<Bitmap> bitmap;  // only in a memory context
    std::vector<DcState> saved;
    int dotsPerInch = 96;
    std::shared_ptr<struct PrintJob> printJob;

private:
    void Touch(const QRect& part);

    std::shared_ptr<Surface> surface_;
    QImage view_;  // of the surface's pixels: an image takes only one painter, and a surface may have several contexts
    QPainter painter_;
    QRgb* pixels_ = nullptr;
    ptrdiff_t stride_ = 0;
    QRegion limit_, visible_;
    std::vector<QRect> parts_;
    bool painterClipped_ = false;
    QRect touched_;
};

// Valid until the context is closed; null for a dead handle.
Dc* FindDc(HDC handle);

void FillPixels(Dc& dc, const QRect& area, QRgb pixel, Mix mix);
void FillWithBrush(Dc& dc, const QRect& area, const Brush& brush, Mix mix);
void PaintCoverage(Dc& dc, QPoint corner, const Coverage& coverage, QRgb pixel);

// With the context's pen; the points are pixels of the surface.
void StrokePixels(Dc& dc, std::span<const QPoint> points);
QPen ToolkitPen(const Pen& pen);

// Null for a size that is empty or beyond reason.
QImage NewImage(int width, int height);
QImage ImageOfDib(const void* bits, const BITMAPINFO& info, const QRect& part);

}  // namespace platform
