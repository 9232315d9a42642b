// Lines: exact ones of a single pixel, and smooth ones of any width.
#include <QVarLengthArray>
#include <cmath>

#include "platform/drawing/context.h"

using namespace platform;

namespace {

// One period of each pen style up to PS_DASHDOTDOT, a character to a pixel.
constexpr std::string_view kDashes[] = {"#", "##################      ", "###   ", "#########      ###      ",
                                        "#########   ###   ###   "};

constexpr double kHair = 1e-6;  // above the rounding errors of a row of pixels

QRect BoxOf(QPoint a, QPoint b, int margin) {
    return {QPoint(std::min(a.x(), b.x()) - margin, std::min(a.y(), b.y()) - margin),
            QPoint(std::max(a.x(), b.x()) + margin, std::max(a.y(), b.y()) + margin)};
}

// All pixels but `to`; a line has the same pixels in both directions. `phase` counts the pixels drawn before.
void ThinLine(Dc& dc, QPoint from, QPoint to, i64 phase) {
    const bool steep = std::abs(to.y() - from.y()) > std::abs(to.x() - from.x());
    const auto turned = [steep](QPoint point) { return steep ? point.transposed() : point; };
    const QPoint a = turned(from), b = turned(to);
    if (a == b) return;
    const QPoint low = a.x() < b.x() ? a : b;
    const double slope = double(b.y() - a.y()) / (b.x() - a.x());
    const int first = a.x() < b.x() ? a.x() : b.x() + 1, last = a.x() < b.x() ? b.x() - 1 : a.x();
    const std::string_view dashes = kDashes[dc.pen->style <= PS_DASHDOTDOT ? dc.pen->style : PS_SOLID];
    const Mix mix = dc.PenMix();
    const QRgb ink = dc.pen->pixel, gap = PixelOf(dc.backColor);

    dc.ForEachVisiblePart(BoxOf(from, to, 0), [&](const QRect& part) {
        const QPoint least = turned(part.topLeft()), most = turned(part.bottomRight());
        for (int u = std::max(first, least.x()), end = std::min(last, most.x()); u <= end; ++u) {
            const double exact = low.y() + (u - low.x()) * slope + 0.5;
            if (exact < least.y() || exact >= most.y() + 1) continue;
            const int v = static_cast<int>(exact);
            const bool inked = dashes.size() == 1 || dashes[(phase + std::abs(u - a.x())) % dashes.size()] != ' ';
            QRgb& pixel = steep ? dc.Row(u)[v] : dc.Row(v)[u];
            if (inked || dc.backMode == OPAQUE) pixel = Mixed(mix, inked ? ink : gap, pixel);
        }
    });
}

// A pixel is covered by how much nearer than `reach` it lies to the segment, which gives round ends and joins for
// nothing and is several times faster than filling the outline of a stroke.
// So that no edge pixel of a join is blended twice, a segment that continues another has no round start, and its round
// end stops where the step `onward` (null at the end of the line) begins.
void SmoothLine(Dc& dc, QPoint a, QPoint b, bool continues, QPoint onward) {
    const double reach = dc.pen->width / 2.0 + 0.5;
    const int margin = dc.pen->width / 2;
    const QRgb ink = dc.pen->pixel;
    const double dx = b.x() - a.x(), dy = b.y() - a.y(), length = std::sqrt(dx * dx + dy * dy);
    const double ux = length > 0 ? dx / length : 1, uy = length > 0 ? dy / length : 0;
    const double onwardX = onward.x(), onwardY = onward.y();
    const bool goesOn = !onward.isNull();
    const double run = dy != 0 ? dx / dy : 0, halfRow = dy != 0 ? reach / std::abs(uy) : HUGE_VAL;

    dc.ForEachVisiblePart(BoxOf(a, b, margin), [&](const QRect& part) {
        const double left = part.left(), right = part.right();
        for (int y = part.top(), bottom = part.bottom(); y <= bottom; ++y) {
            const double down = y - a.y(), middle = a.x() + down * run;
            const int first = static_cast<int>(std::clamp(middle - halfRow + 1, left, right + 1));
            const int last = static_cast<int>(std::clamp(middle + halfRow, left - 1, right));
            double along = (first - a.x()) * ux + down * uy, across = (first - a.x()) * uy - down * ux;
            QRgb* row = dc.Row(y);
            for (int x = first; x <= last; ++x, along += ux, across += uy) {
                if (along < -kHair && continues) continue;
                const bool past = along >= length - kHair;
                if (past && goesOn && (x - b.x()) * onwardX + (y - b.y()) * onwardY >= 0) continue;
                const double beyond = along < 0 ? along : past ? along - length : 0;
                const double cover =
                    reach - (beyond == 0 ? std::abs(across) : std::sqrt(beyond * beyond + across * across));
                if (cover >= 1) {
                    row[x] = ink;
                } else if (cover > 0) {
                    row[x] = Blended(ink, row[x], static_cast<unsigned>(cover * 256));
                }
            }
        }
    });
}

void SmoothLines(Dc& dc, std::span<const QPoint> points) {
    const auto nextCorner = [&](size_t from) {
        size_t next = from + 1;
        while (next < points.size() && points[next] == points[from]) ++next;
        return next;
    };
    for (size_t from = 0, to = std::min(nextCorner(0), points.size() - 1); to < points.size();) {
        const size_t next = nextCorner(to);
        SmoothLine(dc, points[from], points[to], from > 0, next < points.size() ? points[next] - points[to] : QPoint());
        from = std::exchange(to, next);
    }
}

void WideLine(Dc& dc, std::span<const QPoint> points) {
    QRect box;
    for (const QPoint point : points) box |= BoxOf(point, point, dc.pen->width);
    if (QPainter* painter = dc.Painter(box, dc.PenMix(), false)) {
        painter->setPen(ToolkitPen(*dc.pen.object));
        painter->drawPolyline(points.data(), static_cast<int>(points.size()));
    }
}

void Stroke(Dc& dc, const POINT* points, size_t count) {
    QVarLengthArray<QPoint, 32> pixels(count);
    for (size_t i = 0; i < count; ++i) pixels[i] = dc.ToPixel(points[i].x, points[i].y);
    StrokePixels(dc, {pixels.data(), count});
}

}  // namespace

QPen platform::ToolkitPen(const Pen& pen) {
    constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine,      Qt::DashLine, Qt::DotLine,  Qt::DashDotLine,
                                        Qt::DashDotDotLine, Qt::NoPen,    Qt::SolidLine};
    return {QColor(pen.pixel), double(pen.width), kStyles[pen.style], Qt::RoundCap, Qt::RoundJoin};
}

void platform::StrokePixels(Dc& dc, std::span<const QPoint> points) {
    const int style = dc.pen->style;
    if (style == PS_NULL || points.size() < 2) return;
    if (dc.IsSmooth() && (style == PS_SOLID || style == PS_INSIDEFRAME)) {
        SmoothLines(dc, points);
    } else if (dc.pen->width > 1) {
        WideLine(dc, points);
    } else {
        i64 phase = 0;
        for (size_t i = 1; i < points.size(); ++i) {
            ThinLine(dc, points[i - 1], points[i], phase);
            const QPoint step = points[i] - points[i - 1];
            phase += std::max(std::abs(step.x()), std::abs(step.y()));
        }
    }
}

bool LineTo(HDC handle, int x, int y) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    const POINT ends[] = {dc->position, {x, y}};
    Stroke(*dc, ends, 2);
    dc->position = ends[1];
    return true;
}

bool Polyline(HDC handle, const POINT* points, int count) {
    Dc* dc = FindDc(handle);
    if (!dc || count < 2) return false;
    Stroke(*dc, points, count);
    return true;
}

bool PolyPolyline(HDC handle, const POINT* points, const DWORD* counts, int lineCount) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    for (int line = 0; line < lineCount; points += counts[line++]) Stroke(*dc, points, counts[line]);
    return true;
}
