// Copying and stretching rectangles of pixels with raster operations, and painting through masks.
#include <cstring>

#include "platform/drawing/context.h"

using namespace platform;

namespace {

constexpr QRgb kWhite = 0xFFFFFFFF;
constexpr int kLargestBlend = 8192;

struct Operation {
    DWORD code;
    Mix mix;
    bool needsSource;
};

constexpr Operation kOperations[] = {{SRCCOPY, Mix::Copy, true},    {SRCPAINT, Mix::Or, true},
                                     {SRCAND, Mix::And, true},      {PATCOPY, Mix::Copy, false},
                                     {PATINVERT, Mix::Xor, false},  {DSTINVERT, Mix::NotTarget, false},
                                     {WHITENESS, Mix::White, false}};

const Operation* FindOperation(DWORD code) {
    const auto found = std::ranges::find(kOperations, code, &Operation::code);
    return found == std::end(kOperations) ? nullptr : found;
}

struct Source {
    const QImage* image = nullptr;
    QRect part;  // may reach outside the image, where nothing is copied
    bool monochrome = false;
    QRgb backPixel = kWhite;  // what becomes 1 in a monochrome target
    bool mirrorX = false;
    bool mirrorY = false;
};

// The source column or row under the middle of a target's.
int SourceIndex(int target, int targetSize, int sourceStart, int sourceSize, bool mirror) {
    const int index = static_cast<int>((2 * i64{target} + 1) * sourceSize / (2 * i64{targetSize}));
    return sourceStart + (mirror ? sourceSize - 1 - index : index);
}

QRgb Over(QRgb premultiplied, QRgb target) {
    return premultiplied + Blended(0, target, qAlpha(premultiplied));
}

void CopyRows(Dc& dc, const QRect& target, const Source& source) {
    const QPoint shift = source.part.topLeft() - target.topLeft();
    dc.ForEachVisiblePart(target & source.image->rect().translated(-shift), [&](const QRect& part) {
        for (int y = part.top(); y <= part.bottom(); ++y) {
            const auto* from = reinterpret_cast<const QRgb*>(source.image->constScanLine(y + shift.y()));
            std::memcpy(dc.Row(y) + part.left(), from + part.left() + shift.x(), part.width() * sizeof(QRgb));
        }
    });
}

void MixRows(Dc& dc, const QRect& target, const Source& source, Mix mix) {
    const QImage& image = *source.image;
    const bool expand = source.monochrome && !dc.IsMonochrome(), reduce = !source.monochrome && dc.IsMonochrome();
    const bool seeThrough = image.hasAlphaChannel();
    const QRgb zero = PixelOf(dc.textColor), one = PixelOf(dc.backColor);
    const int width = image.width();
    std::vector<int> columns;
    dc.ForEachVisiblePart(target, [&](const QRect& part) {
        columns.clear();
        for (int x = part.left(); x <= part.right(); ++x)
            columns.push_back(
                SourceIndex(x - target.x(), target.width(), source.part.x(), source.part.width(), source.mirrorX));
        for (int y = part.top(); y <= part.bottom(); ++y) {
            const int row =
                SourceIndex(y - target.y(), target.height(), source.part.y(), source.part.height(), source.mirrorY);
            if (row < 0 || row >= image.height()) continue;
            const auto* from = reinterpret_cast<const QRgb*>(image.constScanLine(row));
            QRgb* next = dc.Row(y) + part.left();
            for (const int column : columns) {
                QRgb& to = *next++;
                if (column < 0 || column >= width) continue;
                QRgb pixel = from[column];
                if (expand) pixel = IsWhiteBit(pixel) ? one : zero;
                if (seeThrough) pixel = Over(pixel, mix == Mix::Copy ? to : mix == Mix::And ? kWhite : kOpaque);
                if (reduce) pixel = pixel == source.backPixel ? kWhite : kOpaque;
                to = Mixed(mix, pixel, to);
            }
        }
    });
}

bool Blit(Dc& dc, const QRect& target, Source source, DWORD code) {
    const Operation* operation = FindOperation(code);
    if (!operation || !operation->needsSource) return false;
    if (target.isEmpty() || source.part.isEmpty()) return true;

    QImage prepared;
    const bool blend = dc.stretchMode == HALFTONE && target.size() != source.part.size() && !source.monochrome &&
                       std::max(target.width(), target.height()) <= kLargestBlend &&
                       source.image->rect().contains(source.part);
    if (blend) {
        prepared =
            source.image->copy(source.part).scaled(target.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        source.image = &prepared;
        source.part = prepared.rect();
    } else if (source.image->constBits() == dc.Image().constBits()) {
        prepared = source.image->copy();
        source.image = &prepared;
    }

    const bool plain = operation->mix == Mix::Copy && target.size() == source.part.size() && !source.mirrorX &&
                       !source.mirrorY && source.monochrome == dc.IsMonochrome() && !source.image->hasAlphaChannel();
    if (plain) {
        CopyRows(dc, target, source);
    } else {
        MixRows(dc, target, source, operation->mix);
    }
    return true;
}

// With a negative size the point itself is the last pixel.
QRect SignedArea(const Dc& dc, i64 x, i64 y, int width, int height) {
    if (width < 0) ++x;
    if (height < 0) ++y;
    return dc.ToPixels(x, y, x + width, y + height);
}

// Softening shaves a quarter off each outer corner of a step and puts one into each inner corner.
Coverage InkOf(const QImage& image, bool softened) {
    const auto dark = [&](int x, int y) { return image.valid(x, y) && !IsWhiteBit(Over(image.pixel(x, y), kWhite)); };
    Coverage ink(image.width(), image.height());
    for (int y = 0; y < ink.height; ++y) {
        for (int x = 0; x < ink.width; ++x) {
            int quarters = 0;
            for (const auto& [dx, dy] : {std::pair{-1, -1}, {1, -1}, {-1, 1}, {1, 1}}) {
                const bool beside = dark(x + dx, y);
                const bool step = beside == dark(x, y + dy) && beside != dark(x - dx, y) && beside != dark(x, y - dy);
                quarters += softened && step ? beside : dark(x, y);
            }
            ink.Row(y)[x] = static_cast<u8>(quarters * 255 / 4);
        }
    }
    return ink;
}

// Blended for four pixels at once: every symbol and letter on the map comes through here.
void BlendFour(QRgb pixel, QRgb* to, const u8* cover) {
    using Pixels = u32 __attribute__((vector_size(16)));
    using Channels = u16 __attribute__((vector_size(16)));
    u32 anyCover;
    std::memcpy(&anyCover, cover, sizeof anyCover);
    if (anyCover == 0) return;
    Pixels target, covers{cover[0], cover[1], cover[2], cover[3]};
    std::memcpy(&target, to, sizeof target);
    covers += covers >> 7;
    const Channels part = Channels(covers | covers << 16), rest = 256 - part;
    const Channels source = Channels(Pixels{} + pixel), below = Channels(target);
    const Channels low = ((source & 255) * part + (below & 255) * rest) >> 8;
    const Channels result = low | (((source >> 8) * part + (below >> 8) * rest) & 0xFF00);
    std::memcpy(to, &result, sizeof result);
}

}  // namespace

void platform::PaintCoverage(Dc& dc, QPoint corner, const Coverage& coverage, QRgb pixel) {
    dc.ForEachVisiblePart(QRect(corner, QSize(coverage.width, coverage.height)), [&](const QRect& part) {
        for (int y = part.top(); y <= part.bottom(); ++y) {
            const u8* cover = coverage.Row(y - corner.y()) + (part.left() - corner.x());
            QRgb* to = dc.Row(y) + part.left();
            const QRgb* const end = to + part.width();
            for (; end - to >= 4; to += 4, cover += 4) BlendFour(pixel, to, cover);
            for (; to != end; ++to, ++cover) *to = Blended(pixel, *to, *cover);
        }
    });
}

bool PatBlt(HDC handle, int x, int y, int width, int height, DWORD code) {
    Dc* dc = FindDc(handle);
    const Operation* operation = FindOperation(code);
    if (!dc || !operation || operation->needsSource) return false;
    const QRect area = dc->ToPixels(x, y, i64{x} + width, i64{y} + height);
    FillWithBrush(*dc, area, code == PATCOPY || code == PATINVERT ? *dc->brush.object : Brush(), operation->mix);
    return true;
}

bool BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation) {
    return StretchBlt(dc, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

bool StretchBlt(HDC handle, int x, int y, int width, int height, HDC sourceHandle, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, DWORD operation) {
    if (PatBlt(handle, x, y, width, height, operation)) return true;
    Dc* dc = FindDc(handle);
    const Dc* from = FindDc(sourceHandle);
    if (!dc || !from) return false;
    return Blit(*dc, SignedArea(*dc, x, y, width, height),
                {&from->Image(), SignedArea(*from, sourceX, sourceY, sourceWidth, sourceHeight), from->IsMonochrome(),
                 PixelOf(from->backColor), (width < 0) != (sourceWidth < 0), (height < 0) != (sourceHeight < 0)},
                operation);
}

int StretchDIBits(HDC handle, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, int, DWORD operation) {
    Dc* dc = FindDc(handle);
    if (!dc || !bits || sourceWidth <= 0 || sourceHeight <= 0) return 0;
    const QImage image = ImageOfDib(bits, *info, QRect(sourceX, sourceY, sourceWidth, sourceHeight));
    const Source source{.image = &image, .part = image.rect(), .mirrorX = width < 0, .mirrorY = height < 0};
    return !image.isNull() && Blit(*dc, SignedArea(*dc, x, y, width, height), source, operation) ? sourceHeight : 0;
}

bool DrawBitmap(HDC handle, int x, int y, HBITMAP bitmapHandle, DWORD operation) {
    Dc* dc = FindDc(handle);
    const auto bitmap = FindAs<Bitmap>(bitmapHandle);
    if (!dc || !bitmap) return false;
    const QImage& image = bitmap->surface->image;
    return Blit(*dc, QRect(dc->ToPixel(x, y), image.size()), {&image, image.rect(), bitmap->monochrome}, operation);
}

bool DrawMask(HDC handle, int x, int y, HBITMAP maskHandle, COLORREF color) {
    Dc* dc = FindDc(handle);
    const auto mask = FindAs<Bitmap>(maskHandle);
    if (!dc || !mask || mask == dc->bitmap.object) return false;
    Coverage& ink = mask->ink[dc->smoothing];
    if (ink.width == 0) ink = InkOf(mask->surface->image, dc->smoothing);
    PaintCoverage(*dc, dc->ToPixel(x, y), ink, PixelOf(color));
    return true;
}

bool TintRect(HDC handle, const RECT& rect, COLORREF color, uint8_t opacity) {
    Dc* dc = FindDc(handle);
    if (!dc) return false;
    const QRect area = dc->ToPixels(rect);
    Coverage row(area.width(), 1);
    std::ranges::fill(row.values, opacity);
    for (int y = area.top(); y <= area.bottom(); ++y) PaintCoverage(*dc, {area.left(), y}, row, PixelOf(color));
    return true;
}
