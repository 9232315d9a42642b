// Drawing and measuring text: single lines at any angle, and lines laid out in a rectangle.
#include <cmath>

#include "platform/drawing/context.h"
#include "platform/drawing/typeface.h"

using namespace platform;

namespace {

constexpr int kTurnedZoom = 2;
constexpr i64 kLargestKeptText = 200'000;  // pixels
constexpr char kEllipsis = '\x85';
constexpr char kRightToLeftMark = '\xFE';  // a text that begins with it runs from the right

// The value between four pixels; x and y have 16 bits of fraction and lie inside.
inline unsigned Sample(const Coverage& coverage, int x, int y) {
    const u8* above = coverage.Row(y >> 16) + (x >> 16);
    const u8* below = above + coverage.width;
    if ((above[0] | above[1] | below[0] | below[1]) == 0) return 0;
    const unsigned right = x >> 8 & 255, down = y >> 8 & 255;
    const unsigned top = above[0] * (256 - right) + above[1] * right,
                   bottom = below[0] * (256 - right) + below[1] * right;
    return (top * (256 - down) + bottom * down) >> 16;
}

// Narrows first..last to the steps at which start + step * n lies from 0 to `limit`.
void KeepWithin(double start, double step, double limit, double& first, double& last) {
    if (std::abs(step) < 1e-9) {
        if (start < 0 || start > limit) last = -1;
        return;
    }
    const double a = -start / step, b = (limit - start) / step;
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
}

// `place` takes the text's cell to the surface.
void PaintTurned(Dc& dc, const TextPicture& picture, const QTransform& place) {
    const Coverage& letters = picture.letters;
    const QTransform toSurface =
        QTransform(1.0 / kTurnedZoom, 0, 0, 1.0 / kTurnedZoom, -picture.margin, -picture.margin) * place;
    const QTransform toPicture = toSurface.inverted();
    const bool withHalo = dc.haloColor != CLR_INVALID;
    const QRgb ink = PixelOf(dc.textColor), halo = PixelOf(dc.haloColor);
    const int stepX = qRound(toPicture.m11() * 65536), stepY = qRound(toPicture.m12() * 65536);

    dc.ForEachVisiblePart(
        toSurface.mapRect(QRectF(0, 0, letters.width, letters.height)).toAlignedRect(), [&](const QRect& part) {
            for (int y = part.top(); y <= part.bottom(); ++y) {
                const QPointF start = toPicture.map(QPointF(part.left() + 0.5, y + 0.5)) - QPointF(0.5, 0.5);
                double first = 0, last = part.width() - 1;
                KeepWithin(start.x() - 0.5, toPicture.m11(), letters.width - 2, first, last);
                KeepWithin(start.y() - 0.5, toPicture.m12(), letters.height - 2, first, last);
                if (first > last) continue;
                const int skipped = qCeil(first);
                int u = qRound((start.x() + skipped * toPicture.m11()) * 65536),
                    v = qRound((start.y() + skipped * toPicture.m12()) * 65536);
                QRgb* row = dc.Row(y) + part.left();
                for (int x = skipped; x <= last; ++x, u += stepX, v += stepY) {
                    if (withHalo) {
                        const unsigned rim = Sample(picture.halo, u, v);
                        if (rim == 0) continue;
                        row[x] = Blended(halo, row[x], rim);
                    }
                    row[x] = Blended(ink, row[x], Sample(letters, u, v));
                }
            }
        });
}

void FillCell(Dc& dc, const QRect& cell, const QTransform& place) {
    if (!place.isRotating() && !place.isScaling())
        return FillPixels(dc, place.mapRect(cell), PixelOf(dc.backColor), Mix::Copy);
    if (QPainter* painter = dc.Painter(place.mapRect(cell), Mix::Copy, true)) {
        painter->setBrush(QColor(PixelOf(dc.backColor)));
        painter->drawPolygon(place.map(QPolygonF(QRectF(cell))));
    }
}

void DrawLine(Dc& dc, QPoint at, std::string_view text, UINT align) {
    if (text.empty()) return;
    Typeface& face = *dc.font->face;
    const QRect cell(0, 0, face.Width(text), face.Metrics().tmHeight);
    const int angle = dc.font->description.lfEscapement % 3600;
    const int left = (align & TA_CENTER) == TA_CENTER ? cell.width() / 2 : align & TA_RIGHT ? cell.width() : 0;
    const int top = (align & TA_BASELINE) == TA_BASELINE ? face.Metrics().tmAscent
                    : align & TA_BOTTOM                  ? cell.height()
                                                         : 0;
    const Reading reading = align & TA_VISUALORDER  ? Reading::AsGiven
                            : align & TA_RTLREADING ? Reading::RightToLeft
                                                    : Reading::LeftToRight;
    const QTransform place = QTransform::fromTranslate(at.x(), at.y()).rotate(-angle / 10.0).translate(-left, -top);
    const QRect reach = place.mapRect(cell.adjusted(-cell.height(), -cell.height(), cell.height(), cell.height()));
    if (!reach.intersects(dc.Visible().boundingRect())) return;
    if (dc.backMode == OPAQUE) FillCell(dc, cell, place);

    const bool withHalo = dc.haloColor != CLR_INVALID;
    if (i64{cell.width()} * std::max(cell.height(), 16) > kLargestKeptText) {
        QPainter* painter = dc.Painter(reach, Mix::Copy, true);
        if (!painter) return;
        painter->setPen(QColor(PixelOf(dc.textColor)));
        painter->setTransform(place);
        face.Paint(*painter, text, reading);
        painter->resetTransform();
    } else if (angle != 0) {
        PaintTurned(dc, face.Picture(text, reading, kTurnedZoom, withHalo), place);
    } else {
        const TextPicture& picture = face.Picture(text, reading, 1, withHalo);
        const QPoint corner = at - QPoint(left + picture.margin, top + picture.margin);
        if (withHalo) PaintCoverage(dc, corner, picture.halo, PixelOf(dc.haloColor));
        PaintCoverage(dc, corner, picture.letters, PixelOf(dc.textColor));
    }
}

struct Line {
    std::string text;
    int width = 0;
};

Line LayOut(Typeface& face, std::string_view text) {
    std::string shown(text);
    std::ranges::replace_if(
        shown, [](u8 byte) { return byte < ' '; }, ' ');
    const int width = face.Width(shown);
    return {std::move(shown), width};
}

// The length of the words that fit; at least one.
size_t WordsThatFit(Typeface& face, std::string_view text, int width) {
    if (LayOut(face, text).width <= width) return text.size();
    size_t fitting = std::min(text.find(' ', 1), text.size());
    for (size_t end = fitting; (end = text.find(' ', end + 1)) != text.npos; fitting = end)
        if (LayOut(face, text.substr(0, end)).width > width) break;
    return fitting;
}

Line WithEllipsis(Typeface& face, std::string_view text, int width) {
    const auto shortened = [&](size_t length) { return LayOut(face, std::string(text.substr(0, length)) + kEllipsis); };
    size_t fits = 0;
    for (size_t tooLong = text.size(); tooLong - fits > 1;) {
        const size_t middle = (fits + tooLong) / 2;
        (shortened(middle).width <= width ? fits : tooLong) = middle;
    }
    return shortened(fits);
}

std::vector<Line> BreakIntoLines(Typeface& face, std::string_view text, int width, UINT format) {
    const bool single = format & DT_SINGLELINE;
    std::vector<Line> lines;
    do {
        std::string_view paragraph = text.substr(0, single ? text.npos : text.find_first_of("\r\n"));
        text.remove_prefix(paragraph.size());
        text.remove_prefix(text.starts_with("\r\n") ? 2 : text.empty() ? 0 : 1);
        do {
            const bool wrap = (format & DT_WORDBREAK) && !single;
            const std::string_view words = paragraph.substr(0, wrap ? WordsThatFit(face, paragraph, width) : text.npos);
            lines.push_back(LayOut(face, words));
            if ((format & DT_END_ELLIPSIS) && lines.back().width > width)
                lines.back() = WithEllipsis(face, words, width);
            paragraph.remove_prefix(std::min(paragraph.find_first_not_of(' ', words.size()), paragraph.size()));
        } while (!paragraph.empty());
    } while (!text.empty());
    return lines;
}

}  // namespace

bool TextOut(HDC handle, int x, int y, std::string_view text) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    DrawLine(*dc, dc->ToPixel(x, y), text,
             dc->textAlign | (text.starts_with(kRightToLeftMark) ? UINT{TA_RTLREADING} : 0));
    return true;
}

int DrawText(HDC handle, std::string_view text, int length, RECT* rect, UINT format) {
    Dc* dc = FindDc(handle);
    if (!dc) return 0;
    Typeface& face = *dc->font->face;
    const std::vector<Line> lines =
        BreakIntoLines(face, text.substr(0, length < 0 ? text.npos : length), RectWidth(*rect), format);
    const int lineHeight = face.Metrics().tmHeight, height = static_cast<int>(lines.size()) * lineHeight;
    if (format & DT_CALCRECT) {
        rect->right = rect->left + std::ranges::max_element(lines, {}, &Line::width)->width;
        rect->bottom = rect->top + height;
        return height;
    }

    const ScopedDCState state(handle);
    if (!(format & DT_NOCLIP)) IntersectClipRect(handle, rect->left, rect->top, rect->right, rect->bottom);
    const UINT align = (dc->textAlign & (TA_VISUALORDER | TA_RTLREADING)) |
                       ((format & DT_RTLREADING) || text.starts_with(kRightToLeftMark) ? UINT{TA_RTLREADING} : 0);
    const int spareHeight = RectHeight(*rect) - height;
    int y = rect->top + (format & DT_VCENTER ? spareHeight / 2 : format & DT_BOTTOM ? spareHeight : 0);
    for (const Line& line : lines) {
        const int spare = RectWidth(*rect) - line.width;
        const int x = rect->left + (format & DT_CENTER ? spare / 2 : format & DT_RIGHT ? spare : 0);
        DrawLine(*dc, dc->ToPixel(x, y), line.text, align);
        y += lineHeight;
    }
    return height;
}

SIZE GetTextExtent(HDC handle, std::string_view text) {
    const Dc* dc = FindDc(handle);
    return dc ? SIZE{dc->font->face->Width(text), dc->font->face->Metrics().tmHeight} : SIZE{};
}

bool GetTextMetrics(HDC handle, TEXTMETRIC* metrics) {
    const Dc* dc = FindDc(handle);
    if (dc) *metrics = dc->font->face->Metrics();
    return dc != nullptr;
}
