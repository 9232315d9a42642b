// The clipboard.
#include "platform/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>

#include "platform/internal/surface.h"

using namespace platform;

bool SetClipboardBitmap(HBITMAP bitmap) {
    const QImage image = ImageOf(bitmap);
    if (!image.isNull()) QGuiApplication::clipboard()->setImage(image);
    return !image.isNull();
}

HBITMAP GetClipboardBitmap() {
    return BitmapFrom(QGuiApplication::clipboard()->image());
}
