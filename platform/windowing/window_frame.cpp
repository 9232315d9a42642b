// The widgets of the toolkit that stand for a window.
#include <QPainter>
#include <unordered_map>
#include <utility>

#include "platform/internal/toolkit.h"
#include "platform/widgets/look.h"
#include "platform/windowing/core.h"

namespace platform {
namespace {

std::unordered_map<const QObject*, HWND> gWindowOfWidget;
std::vector<QPointer<QWidget>> gDiscarded;

// Shows the kept picture of a window. The program never runs inside a paint event.
class Canvas : public QWidget {
public:
    explicit Canvas(HWND window) : window_(window) { setAttribute(Qt::WA_OpaquePaintEvent); }

private:
    void paintEvent(QPaintEvent* event) override {
        const WindowRef window = Find(window_);
        if (!window || !window->surface) return;
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, devicePixelRatioF() != 1);
        // A pixel more on each side: else the parts of an enlarged picture would show seams.
        for (const QRect& rect : event->region()) {
            const QRect part = rect.adjusted(-1, -1, 1, 1) & window->surface->image.rect();
            painter.drawImage(part.topLeft(), window->surface->image, part);
        }
    }

    HWND window_;
};

// Holds the client area with its menu bar or scroll bar; what they leave free is the border.
class Frame : public QWidget {
public:
    explicit Frame(HWND window) : window_(window) {}

private:
    void paintEvent(QPaintEvent*) override {
        const WindowRef window = Find(window_);
        QPainter(this).fillRect(rect(), window && window->Has(WS_CAPTION) ? kFace : kLine);
    }

    HWND window_;
};

void Adopt(Window& window, QWidget* widget) {
    gWindowOfWidget[widget] = window.handle;
    widget->setMouseTracking(true);
    widget->setAttribute(Qt::WA_NoMousePropagation);
}

QIcon FirstIcon(const Window& window) {
    const WindowRef owner = Find(window.owner);
    return window.kind.icon || !owner ? IconOf(window.kind.icon) : FirstIcon(*owner);
}

}  // namespace

Qt::WindowFlags FlagsOf(const Window& window) {
    const bool isAlone = window.exStyleAtOwner || !(window.owner || window.Has(WS_POPUP));
    Qt::WindowFlags flags = isAlone ? Qt::Window : Qt::Dialog;
    const bool passive = window.exStyle & WS_EX_NOACTIVATE;
    if (window.Has(WS_CAPTION)) {
        flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint;
        if (window.Has(WS_SYSMENU)) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
        if (window.Has(WS_MINIMIZEBOX)) flags |= Qt::WindowMinimizeButtonHint;
        if (window.Has(WS_MAXIMIZEBOX)) flags |= Qt::WindowMaximizeButtonHint;
    } else {
        // A tool tip is the one kind of window that no window manager moves or gives the focus.
        flags = (passive ? Qt::ToolTip : flags) | Qt::FramelessWindowHint;
    }
    if (passive) flags |= Qt::WindowDoesNotAcceptFocus;
    if (window.exStyle & WS_EX_TOPMOST) flags |= Qt::WindowStaysOnTopHint;
    return flags;
}

void MakeWidgets(Window& window) {
    window.widget = window.clientWidget =
        window.IsPainted() ? new Canvas(window.handle) : window.kind.makeWidget(window);
    Adopt(window, window.clientWidget);
    if (window.IsTopLevel() || window.kind.name == "LISTBOX" ||
        (window.IsPainted() && window.Has(WS_BORDER) && window.kind.name != "COMBOBOX")) {
        window.widget = new Frame(window.handle);
        window.clientWidget->setParent(window.widget);
        Adopt(window, window.widget);
    }
    if (window.IsTopLevel()) {
        window.widget->setParent(WidgetOf(window.owner), FlagsOf(window));
        window.widget->setWindowTitle(ToQt(window.text));
        window.widget->setWindowIcon(FirstIcon(window));
    } else {
        window.widget->setParent(Find(window.parent)->clientWidget);
    }
    window.widget->hide();
    window.widget->setGeometry(window.place);
    window.widget->setLayoutDirection(window.RunsFromRight() ? Qt::RightToLeft : Qt::LeftToRight);
    if (!window.IsPainted()) window.widget->setEnabled(!window.Has(WS_DISABLED));
}

// The toolkit may be in the middle of an event of these very widgets, so they are only hidden for now.
void DiscardWidgets(Window& window) {
    gWindowOfWidget.erase(window.widget);
    gWindowOfWidget.erase(window.clientWidget);
    if (window.widget) window.widget->hide();
    gDiscarded.push_back(window.widget);
}

void DeleteDiscardedWidgets() {
    for (const QPointer<QWidget>& widget : std::exchange(gDiscarded, {})) delete widget.data();
}

HWND WindowOfWidget(const QObject* object) {
    for (; object && object->isWidgetType(); object = object->parent()) {
        if (const auto found = gWindowOfWidget.find(object); found != gWindowOfWidget.end()) return found->second;
        if (static_cast<const QWidget*>(object)->isWindow()) break;
    }
    return nullptr;
}

QWidget* WidgetOf(HWND handle) {
    const WindowRef window = Find(handle);
    return window ? window->widget.data() : nullptr;
}

}  // namespace platform
