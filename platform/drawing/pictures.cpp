// Bitmaps from the pictures of the resources and from picture files.
#include <QSvgRenderer>
#include <map>
#include <tuple>

#include "platform/drawing/context.h"
#include "platform/file.h"
#include "platform/resource.h"

using namespace platform;

namespace {

constexpr int kLargestPicture = 4096;

std::string_view PictureFile(const std::string& name, const char* extension) {
    return ResourceFile("pictures/" + name + extension);
}

QByteArray AsQt(std::string_view bytes) {
    return QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
}

// As large as fits into `room`; in its own size when that is not valid.
QImage RenderPicture(const std::string& name, QSize room) {
    const std::string_view svg = PictureFile(name, ".svg");
    if (svg.empty()) {
        const QImage image = QImage::fromData(AsQt(PictureFile(name, ".png")));
        return room.isValid() && !image.isNull() ? image.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation)
                                                 : image;
    }
    QSvgRenderer renderer(AsQt(svg));
    const QSize size =
        room.isValid() ? renderer.defaultSize().scaled(room, Qt::KeepAspectRatio) : renderer.defaultSize();
    if (!renderer.isValid() || size.isEmpty()) return {};
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    renderer.render(&painter);
    painter.end();
    return image;
}

// Buttons load their pictures at every repaint.
const QImage& Picture(const std::string& name, QSize room) {
    static auto& rendered = *new std::map<std::tuple<std::string, int, int>, QImage>;
    const auto [entry, isNew] = rendered.try_emplace({name, room.width(), room.height()});
    if (isNew) entry->second = RenderPicture(name, room);
    return entry->second;
}

template <class Change>
QImage WithPixels(const QImage& original, Change change) {
    QImage image = original.convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y)
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), image.width())) pixel = change(pixel);
    return image;
}

QRgb BlackOrWhite(QRgb pixel) {
    return (255 - qGray(pixel)) * qAlpha(pixel) > 255 * 255 / 2 ? kOpaque : 0xFFFFFFFF;
}

QRgb Greyed(QRgb pixel) {
    return qRgba(qGray(pixel), qGray(pixel), qGray(pixel), qAlpha(pixel) * 2 / 5);
}

}  // namespace

QImage platform::LoadPicture(TextArg name) {
    return Picture(name.chars, {});
}

HBITMAP LoadBitmap(std::string_view name) {
    const std::string text(name);
    const QImage& picture = Picture(text, {});
    if (PictureFile(text, ".svg").find("data-monochrome") == std::string_view::npos) return BitmapFrom(picture);
    return AddBitmap(WithPixels(picture, BlackOrWhite).convertToFormat(QImage::Format_RGB32), true);
}

HBITMAP LoadBitmap(std::string_view name, int width, int height, bool greyed) {
    if (std::min(width, height) <= 0 || std::max(width, height) > kLargestPicture) return nullptr;
    const QImage& picture = Picture(std::string(name), {width, height});
    return BitmapFrom(greyed ? WithPixels(picture, Greyed) : picture);
}

HBITMAP LoadBitmapFile(std::string_view path) {
    const std::string bytes = ReadWholeFile(std::string(path)).value_or("");
    for (const char* format : {"BMP", "PNG", "ICO"}) {
        if (const HBITMAP bitmap = BitmapFrom(QImage::fromData(AsQt(bytes), format))) return bitmap;
    }
    return nullptr;
}
