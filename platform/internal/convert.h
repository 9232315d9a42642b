// Between the program's texts, colours and rectangles and Qt's.
#pragma once

#include <QColor>
#include <QRect>
#include <QString>
#include <string>
#include <string_view>

#include "platform/types.h"

namespace platform {

QString ToQt(std::string_view text);  // from code page 1255, one character for each byte
std::string FromQt(const QString& text);

inline QColor ToQtColor(COLORREF color) {
    return {GetRValue(color), GetGValue(color), GetBValue(color)};
}
inline COLORREF FromQt(const QColor& color) {
    return RGB(color.red(), color.green(), color.blue());
}

inline QRect ToQt(const RECT& rect) {
    return IsRectEmpty(&rect) ? QRect() : QRect(QPoint(rect.left, rect.top), QPoint(rect.right - 1, rect.bottom - 1));
}
inline RECT FromQt(const QRect& rect) {
    return {rect.x(), rect.y(), rect.x() + rect.width(), rect.y() + rect.height()};
}

}  // namespace platform
