// Filled shapes: rectangles, polygons and ellipses, and single pixels.
#include <QPainterPath>
#include <cmath>
#include <numbers>

#include "platform/drawing/context.h"

using namespace platform;

namespace {

void UseBrush(const Dc& dc, QPainter& painter, const Brush& brush) {
    if (brush.kind == Brush::Hollow) return;
    if (brush.kind == Brush::Solid) return painter.setBrush(QColor(brush.pixel));
    QImage tile = brush.tile;
    const QRgb back = PixelOf(dc.backColor);
    if (brush.kind == Brush::MonoPattern) tile.setColorTable({PixelOf(dc.textColor), back});
    if (brush.kind == Brush::Hatch) tile.setColorTable({brush.pixel, dc.backMode == OPAQUE ? back : 0});
    painter.setBrush(tile.convertToFormat(QImage::Format_ARGB32_Premultiplied));
    painter.setBrushOrigin(dc.brushOrigin.x, dc.brushOrigin.y);
}

// Calls fill(strip) for the border of a box, no pixel twice.
template <class Fill>
void ForEachBorderStrip(const QRect& box, int width, Fill fill) {
    if (box.width() <= 2 * width || box.height() <= 2 * width) return fill(box);
    const int inner = box.height() - 2 * width;
    fill(QRect(box.left(), box.top(), box.width(), width));
    fill(QRect(box.left(), box.bottom() + 1 - width, box.width(), width));
    fill(QRect(box.left(), box.top() + width, width, inner));
    fill(QRect(box.right() + 1 - width, box.top() + width, width, inner));
}

// Maps show thousands of small dots, for which the distance of each pixel is much quicker than a path.
bool DrawAsSmoothDot(Dc& dc, const QRect& box) {
    constexpr int kLargestDot = 32;
    const Pen& pen = *dc.pen.object;
    const Brush& brush = *dc.brush.object;
    const bool filled = brush.kind == Brush::Solid, outlined = pen.style == PS_SOLID;
    if (!dc.IsSmooth() || box.isEmpty() || box.width() != box.height() || box.width() > kLargestDot) return false;
    if ((!filled && brush.kind != Brush::Hollow) || (!outlined && pen.style != PS_NULL)) return false;

    const double radius = (box.width() - 1) / 2.0, middle = outlined ? radius : radius - 0.5;
    const auto paint = [](QRgb& target, QRgb pixel, double cover) {
        if (cover > 0) target = cover >= 1 ? pixel : Blended(pixel, target, static_cast<unsigned>(cover * 256));
    };
    const int margin = pen.width / 2;
    dc.ForEachVisiblePart(box.adjusted(-margin, -margin, margin, margin), [&](const QRect& part) {
        for (int y = part.top(); y <= part.bottom(); ++y) {
            for (int x = part.left(); x <= part.right(); ++x) {
                const double dx = x - box.x() - middle, dy = y - box.y() - middle;
                const double outside = std::sqrt(dx * dx + dy * dy) - radius;
                if (filled) paint(dc.Row(y)[x], brush.pixel, 0.5 - outside);
                if (outlined) paint(dc.Row(y)[x], pen.pixel, pen.width / 2.0 + 0.5 - std::abs(outside));
            }
        }
    });
    return true;
}

// Calls draw(painter, rectangle) with pen and brush set, for a round shape that fills the box.
template <class Draw>
bool RoundShape(HDC handle, int left, int top, int right, int bottom, Draw draw) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    const QRect box = dc->ToPixels(left, top, right, bottom);
    const Pen& pen = *dc->pen.object;
    if (box.isEmpty()) return true;
    const QRect reach = box.adjusted(-pen.width, -pen.width, pen.width, pen.width);
    QPainter* painter = dc->Painter(reach, dc->PenMix(), dc->IsSmooth());
    if (!painter) return true;
    painter->setPen(ToolkitPen(pen));
    UseBrush(*dc, *painter, *dc->brush.object);

    // A smooth outline has to run through the middles of the edge pixels.
    const double shift = dc->IsSmooth() && pen.style != PS_NULL ? 0.5 : 0;
    const double inset = pen.style == PS_INSIDEFRAME ? (pen.width - 1) / 2.0 : 0;
    const QRectF outline(box.x() + shift, box.y() + shift, box.width() - 1, box.height() - 1);
    draw(*painter, outline.adjusted(inset, inset, -inset, -inset));
    return true;
}

}  // namespace

void platform::FillPixels(Dc& dc, const QRect& area, QRgb pixel, Mix mix) {
    dc.ForEachVisiblePart(area, [&](const QRect& part) {
        for (int y = part.top(); y <= part.bottom(); ++y) {
            const std::span<QRgb> row(dc.Row(y) + part.left(), part.width());
            if (mix == Mix::Copy && y > part.top()) {
                std::copy_n(dc.Row(part.top()) + part.left(), row.size(), row.data());
            } else {
                for (QRgb& target : row) target = Mixed(mix, pixel, target);
            }
        }
    });
}

void platform::FillWithBrush(Dc& dc, const QRect& area, const Brush& brush, Mix mix) {
    if (brush.kind == Brush::Hollow) return;
    if (brush.kind == Brush::Solid) return FillPixels(dc, area, brush.pixel, mix);
    if (QPainter* painter = dc.Painter(area, mix, false)) {
        UseBrush(dc, *painter, brush);
        painter->drawRect(area & dc.Image().rect());
    }
}

bool Polygon(HDC handle, const POINT* points, int count) {
    Dc* dc = FindDc(handle);
    if (!dc || count < 2) return false;
    QPolygon pixels(count + 1);
    for (int i = 0; i <= count; ++i) pixels[i] = dc->ToPixel(points[i % count].x, points[i % count].y);
    const bool filled = dc->brush->kind != Brush::Hollow;
    const bool smooth = dc->IsSmooth() && dc->brush->kind == Brush::Solid;  // a pattern has no edge that shows it
    if (QPainter* painter = filled ? dc->Painter(pixels.boundingRect(), dc->PenMix(), smooth) : nullptr) {
        UseBrush(*dc, *painter, *dc->brush.object);
        const double shift = smooth ? 0.5 : 0;
        painter->drawPolygon(QPolygonF(pixels).translated(shift, shift), Qt::OddEvenFill);
    }
    StrokePixels(*dc, {pixels.constData(), static_cast<size_t>(pixels.size())});
    return true;
}

bool Rectangle(HDC handle, int left, int top, int right, int bottom) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    const QRect box = dc->ToPixels(left, top, right, bottom);
    const Pen& pen = *dc->pen.object;
    const Brush& brush = *dc->brush.object;
    const Mix mix = dc->PenMix();
    if (box.isEmpty()) return true;
    if (pen.style == PS_NULL) {
        FillWithBrush(*dc, box.adjusted(0, 0, -1, -1), brush, mix);
        return true;
    }
    const bool inside = pen.style == PS_INSIDEFRAME;
    const int before = inside ? 0 : pen.width / 2, after = inside ? 0 : (pen.width - 1) / 2;
    const QRect outer = box.adjusted(-before, -before, after, after);
    FillWithBrush(*dc, outer.adjusted(pen.width, pen.width, -pen.width, -pen.width), brush, mix);
    if (pen.style == PS_SOLID || inside) {
        ForEachBorderStrip(outer, pen.width, [&](const QRect& strip) { FillPixels(*dc, strip, pen.pixel, mix); });
    } else {
        const QPoint corners[] = {box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft(), box.topLeft()};
        StrokePixels(*dc, corners);
    }
    return true;
}

bool RoundRect(HDC dc, int left, int top, int right, int bottom, int cornerWidth, int cornerHeight) {
    return RoundShape(dc, left, top, right, bottom, [&](QPainter& painter, const QRectF& box) {
        painter.drawRoundedRect(box, cornerWidth / 2.0, cornerHeight / 2.0);
    });
}

bool Ellipse(HDC dc, int left, int top, int right, int bottom) {
    if (Dc* found = FindDc(dc); found && DrawAsSmoothDot(*found, found->ToPixels(left, top, right, bottom)))
        return true;
    return RoundShape(dc, left, top, right, bottom,
                      [](QPainter& painter, const QRectF& box) { painter.drawEllipse(box); });
}

bool Chord(HDC dc, int left, int top, int right, int bottom, int x1, int y1, int x2, int y2) {
    if (x1 == x2 && y1 == y2) return Ellipse(dc, left, top, right, bottom);
    return RoundShape(dc, left, top, right, bottom, [&](QPainter& painter, const QRectF& box) {
        constexpr int kFullTurn = 360 * 16;
        const auto angle = [&](int x, int y) {
            const double across = x - (double(left) + right) / 2, up = (double(top) + bottom) / 2 - y;
            return qRound(std::atan2(up * box.width(), across * box.height()) * kFullTurn / (2 * std::numbers::pi));
        };
        const int start = angle(x1, y1), span = angle(x2, y2) - start;
        painter.drawChord(box, start, span > 0 ? span : span + kFullTurn);
    });
}

COLORREF SetPixel(HDC handle, int x, int y, COLORREF color) {
    Dc* dc = FindDc(handle);
    if (dc) FillPixels(*dc, QRect(dc->ToPixel(x, y), QSize(1, 1)), PixelOf(color), dc->PenMix());
    return GetPixel(handle, x, y);
}

COLORREF GetPixel(HDC handle, int x, int y) {
    const Dc* dc = FindDc(handle);
    if (!dc) return CLR_INVALID;
    const QPoint at = dc->ToPixel(x, y);
    return dc->Image().valid(at) ? ColorOfPixel(dc->Row(at.y())[at.x()]) : CLR_INVALID;
}

bool FillRect(HDC handle, const RECT* rect, HBRUSH brushHandle) {
    Dc* dc = FindDc(handle);
    const auto brush = FindAs<Brush>(brushHandle);
    if (dc && brush) FillWithBrush(*dc, dc->ToPixels(*rect), *brush, Mix::Copy);
    return dc && brush;
}

bool FillSolidRect(HDC handle, const RECT& rect, COLORREF color) {
    Dc* dc = FindDc(handle);
    if (dc) FillPixels(*dc, dc->ToPixels(rect), PixelOf(color), Mix::Copy);
    return dc != nullptr;
}

bool FrameRect(HDC handle, const RECT* rect, HBRUSH brushHandle) {
    Dc* dc = FindDc(handle);
    const auto brush = FindAs<Brush>(brushHandle);
    if (!dc || !brush) return false;
    ForEachBorderStrip(dc->ToPixels(*rect), 1,
                       [&](const QRect& strip) { FillWithBrush(*dc, strip, *brush, Mix::Copy); });
    return true;
}

bool InvertRect(HDC handle, const RECT* rect) {
    Dc* dc = FindDc(handle);
    if (dc) FillPixels(*dc, dc->ToPixels(*rect), 0, Mix::NotTarget);
    return dc != nullptr;
}

bool DrawFocusRect(HDC handle, const RECT* rect) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    const auto invertDots = [&](const QRect& part) {
        for (int y = part.top(); y <= part.bottom(); ++y)
            for (int x = part.left() + (part.left() + y) % 2; x <= part.right(); x += 2) dc->Row(y)[x] ^= 0xFFFFFF;
    };
    ForEachBorderStrip(dc->ToPixels(*rect), 1, [&](const QRect& strip) { dc->ForEachVisiblePart(strip, invertDots); });
    return true;
}
