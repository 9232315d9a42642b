// A user's hands and eyes, for tests.
#include "platform/testing.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMimeData>

#include "platform/file.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

void Strike(UINT key, WPARAM keys, const QString& text) {
    const WindowRef window = Find(GetFocus() ? GetFocus() : GetActiveWindow());
    if (!window) return;
    QWidget* openMenu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        QApplication::sendEvent(openMenu ? openMenu : window->clientWidget.data(),
                                MakeKeyEvent(type, key, keys, text).get());
}

}  // namespace

void InjectKey(UINT key, WPARAM keys) {
    const QChar character(key);
    const bool types = !(keys & MK_CONTROL) && (key == VK_BACK || key == VK_TAB || key == VK_RETURN ||
                                                key == VK_ESCAPE || key == VK_SPACE || (key >= '0' && key <= 'Z'));
    Strike(key, keys, !types ? QString() : keys & MK_SHIFT ? character : character.toLower());
}

void InjectText(TextArg text) {
    for (const QChar character : ToQt(text.chars)) {
        const bool hasKey = character == ' ' || (character.unicode() < 0x80 && character.isLetterOrNumber());
        Strike(hasKey ? character.toUpper().unicode() : 0, 0, character);
    }
}

void InjectMouse(HWND handle, UINT message, POINT point, WPARAM keys, int wheel) {
    static Qt::MouseButtons held;
    const WindowRef window = Find(handle);
    if (!window) return;
    const QPoint global = window->clientWidget->mapToGlobal(QPoint(point.x, point.y));
    // The toolkit's own controls have inner widgets that get the mouse.
    QWidget* inner = window->IsPainted() ? nullptr : window->clientWidget->childAt(point.x, point.y);
    QWidget* receiver = inner ? inner : window->clientWidget.data();
    const QPoint local = receiver->mapFromGlobal(global);
    const Qt::KeyboardModifiers modifiers = MakeKeyEvent(QEvent::KeyPress, 0, keys)->modifiers();

    if (message == WM_MOUSEWHEEL) {
        QWheelEvent event(local, global, {}, {0, wheel}, held, modifiers, Qt::NoScrollPhase, false);
        QApplication::sendEvent(receiver, &event);
        return;
    }
    constexpr Qt::MouseButton kButtons[] = {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton};
    constexpr QEvent::Type kTypes[] = {QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
                                       QEvent::MouseButtonDblClick};
    const bool moves = message == WM_MOUSEMOVE;
    const Qt::MouseButton button = moves ? Qt::NoButton : kButtons[(message - WM_LBUTTONDOWN) / 3];
    const QEvent::Type type = moves ? QEvent::MouseMove : kTypes[(message - WM_LBUTTONDOWN) % 3];
    if (!moves) held.setFlag(button, type != QEvent::MouseButtonRelease);
    QMouseEvent event(type, local, global, button, held, modifiers);
    QApplication::sendEvent(receiver, &event);
}

void CopyElsewhere(std::string_view text) {
    auto* copied = new QMimeData;
    if (!text.empty()) copied->setText(QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())));
    QGuiApplication::clipboard()->setMimeData(copied);
}

bool SaveWindowPicture(HWND handle, TextArg pngPath) {
    PaintFamily(handle);
    const WindowRef window = Find(handle);
    return window && Photograph(*window).save(QString::fromStdString(NativePath(pngPath)));
}

COLORREF ShownPixel(HWND handle, int x, int y) {
    PaintFamily(handle);
    const WindowRef window = Find(handle);
    if (!window) return 0;
    QImage pixel(1, 1, QImage::Format_RGB32);
    window->clientWidget->render(&pixel, {}, QRect(x, y, 1, 1));
    return FromQt(pixel.pixelColor(0, 0));
}
