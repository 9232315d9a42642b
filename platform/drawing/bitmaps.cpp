// Bitmaps: making them, and turning them into and out of device-independent rows.
#include <cstring>
#include <unordered_map>

#include "platform/drawing/context.h"
#include "platform/file.h"

using namespace platform;

namespace {

constexpr i64 kMostPixels = 256 << 20;

bool IsSupported(const BITMAPINFOHEADER& header) {
    const int bits = header.biBitCount;
    return header.biCompression == BI_RGB && header.biWidth > 0 && header.biHeight != INT32_MIN &&
           (bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32);
}

QRgb PixelOf(RGBQUAD color) {
    return qRgb(color.rgbRed, color.rgbGreen, color.rgbBlue);
}

QRgb DibPixel(const u8* row, size_t x, const BITMAPINFO& info) {
    const size_t bits = info.bmiHeader.biBitCount;
    const u8* at = row + x * bits / 8;
    if (bits <= 8) return PixelOf(info.bmiColors[*at >> (8 - bits - x * bits % 8) & ((1 << bits) - 1)]);
    if (bits > 16) return qRgb(at[2], at[1], at[0]);
    const auto channel = [word = at[0] | at[1] << 8](int shift) { return (word >> shift & 31) * 255 / 31; };
    return qRgb(channel(10), channel(5), channel(0));
}

int NearestEntry(QRgb pixel, std::span<const RGBQUAD> table) {
    const auto distance = [pixel](RGBQUAD color) {
        const int red = color.rgbRed - qRed(pixel), green = color.rgbGreen - qGreen(pixel),
                  blue = color.rgbBlue - qBlue(pixel);
        return red * red + green * green + blue * blue;
    };
    return static_cast<int>(std::ranges::min_element(table, {}, distance) - table.begin());
}

// The row is all zeros before. `entries` remembers the table's answers.
void PutDibPixel(u8* row, size_t x, QRgb pixel, const BITMAPINFO& info, std::unordered_map<QRgb, int>& entries) {
    const size_t bits = info.bmiHeader.biBitCount;
    u8* at = row + x * bits / 8;
    if (bits <= 8) {
        const auto [entry, isNew] = entries.try_emplace(pixel);
        if (isNew) entry->second = NearestEntry(pixel, {info.bmiColors, size_t{1} << bits});
        *at |= entry->second << (8 - bits - x * bits % 8);
        return;
    }
    const u32 value =
        bits == 16 ? qRed(pixel) >> 3 << 10 | qGreen(pixel) >> 3 << 5 | qBlue(pixel) >> 3 : pixel & 0xFFFFFF;
    for (size_t i = 0; i < bits / 8; ++i) at[i] = static_cast<u8>(value >> 8 * i);
}

bool SavePng(const QImage& image, std::string_view path) {
    return image.save(QString::fromStdString(NativePath(std::string(path))), "PNG");
}

}  // namespace

QImage platform::NewImage(int width, int height) {
    if (width <= 0 || height <= 0 || i64{width} * height > kMostPixels) return {};
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(kOpaque);
    return image;
}

// The rows of `part` count in the order of the bytes.
QImage platform::ImageOfDib(const void* bits, const BITMAPINFO& info, const QRect& part) {
    const BITMAPINFOHEADER& header = info.bmiHeader;
    if (!IsSupported(header) || !QRect(0, 0, header.biWidth, std::abs(header.biHeight)).contains(part)) return {};
    QImage image = NewImage(part.width(), part.height());
    for (int y = 0; y < image.height(); ++y) {
        const int row = header.biHeight > 0 ? part.bottom() - y : part.top() + y;
        const u8* from = static_cast<const u8*>(bits) + row * DibRowBytes(header.biWidth, header.biBitCount);
        auto* to = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = part.left(); x <= part.right(); ++x) *to++ = DibPixel(from, x, info);
    }
    return image;
}

HBITMAP platform::AddBitmap(QImage image, bool monochrome) {
    if (image.isNull()) return nullptr;
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    image.setDevicePixelRatio(1);
    return static_cast<HBITMAP>(AddObject({Bitmap{std::make_shared<Surface>(Surface{std::move(image)}), monochrome}}));
}

HBITMAP platform::BitmapFrom(QImage image) {
    return AddBitmap(std::move(image), false);
}

// A copy of its own: contexts write into the bitmap's pixels behind the image's back.
QImage platform::ImageOf(HBITMAP handle) {
    const auto bitmap = FindAs<Bitmap>(handle);
    return bitmap ? bitmap->surface->image.copy() : QImage();
}

bool GetObject(HBITMAP handle, int, BITMAP* description) {
    const auto bitmap = FindAs<Bitmap>(handle);
    if (!bitmap) return false;
    *description = {bitmap->surface->image.width(), bitmap->surface->image.height(), bitmap->monochrome ? 1 : 32};
    return true;
}

SIZE GetBitmapSize(HBITMAP bitmap) {
    BITMAP description;
    GetObject(bitmap, sizeof description, &description);
    return {description.bmWidth, description.bmHeight};
}

HBITMAP CreateBitmap(int width, int height, int planes, int bitsPerPixel, const void* bits) {
    if (planes != 1 || (bitsPerPixel != 1 && bitsPerPixel != 32)) return nullptr;
    QImage image = NewImage(width, height);
    const BITMAPINFO form{{.biBitCount = static_cast<u16>(bitsPerPixel)}, {{0, 0, 0}, {255, 255, 255}}};
    const size_t rowBytes = (static_cast<size_t>(width) * bitsPerPixel + 15) / 16 * 2;
    for (int y = 0; bits && y < image.height(); ++y) {
        auto* to = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < width; ++x) to[x] = DibPixel(static_cast<const u8*>(bits) + y * rowBytes, x, form);
    }
    return AddBitmap(std::move(image), bitsPerPixel == 1);
}

HBITMAP CreateCompatibleBitmap(HDC, int width, int height) {
    return AddBitmap(NewImage(width, height), false);
}

int GetDIBits(HDC, HBITMAP handle, int firstRow, int rows, void* bits, BITMAPINFO* info, int) {
    const auto bitmap = FindAs<Bitmap>(handle);
    const BITMAPINFOHEADER& header = info->bmiHeader;
    if (!bitmap || !bits || firstRow < 0 || !IsSupported(header)) return 0;
    const QImage& image = bitmap->surface->image;
    const size_t rowBytes = DibRowBytes(header.biWidth, header.biBitCount);
    const int width = std::min(header.biWidth, image.width());
    rows = std::max(0, std::min(rows, image.height() - firstRow));
    std::memset(bits, 0, rows * rowBytes);
    std::unordered_map<QRgb, int> entries;
    for (int row = 0; row < rows; ++row) {
        const int y = header.biHeight > 0 ? image.height() - 1 - firstRow - row : firstRow + row;
        const auto* from = reinterpret_cast<const QRgb*>(image.constScanLine(y));
        for (int x = 0; x < width; ++x)
            PutDibPixel(static_cast<u8*>(bits) + row * rowBytes, x, from[x], *info, entries);
    }
    return rows;
}

bool SaveDCAsPng(HDC handle, std::string_view path) {
    const Dc* dc = FindDc(handle);
    return dc && SavePng(dc->Image(), path);
}
