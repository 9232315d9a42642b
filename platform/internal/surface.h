// Where windows and drawing meet. The functions are implemented by the drawing code.
#pragma once

#include <QColor>
#include <QFont>
#include <QImage>
#include <QRegion>
#include <functional>
#include <memory>

#include "platform/types.h"

namespace platform {

// The kept picture of a window or of an owner-drawn item. A window that changes its size gets a new surface, so the
// image (Format_RGB32) never changes under an open device context; several may be open on it at once.
struct Surface {
    QImage image;
    // To be called when something was drawn: at the latest when the context is closed. May be empty.
    std::function<void(const QRect&)> changed;
};

// A device context on the surface, with the font of the interface, that never draws outside `clip`.
HDC OpenDc(std::shared_ptr<Surface> surface, const QRegion& clip);
void CloseDc(HDC dc);

QFont FontOf(HFONT font);  // the font of the interface for a null or dead handle
QImage ImageOf(HBITMAP bitmap);
HBITMAP BitmapFrom(QImage image);
QColor ColorOf(HBRUSH brush);  // invalid for a null, hollow or dead brush

// resources/pictures/<name>.svg or .png at its own size, with transparency; null when there is none.
QImage LoadPicture(TextArg name);

}  // namespace platform
