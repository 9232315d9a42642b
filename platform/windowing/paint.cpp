// The kept picture of each window, its invalid area, and WM_PAINT.
#include <QPainter>
#include <utility>

#include "platform/draw.h"
#include "platform/widgets/look.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

// Beyond this, working out the exact area costs more than painting around it.
constexpr size_t kMostInvalidRects = 48;

QRect Bounds(const std::vector<QRect>& rects) {
    QRect bounds;
    for (const QRect& rect : rects) bounds |= rect;
    return bounds;
}

QRegion Region(const std::vector<QRect>& rects) {
    QRegion region;
    for (const QRect& rect : rects) region += rect;
    return region;
}

void AddInvalid(Window& window, QRect rect, bool erase) {
    rect &= window.ClientArea();
    if (rect.isEmpty() || !window.IsPainted()) return;
    window.erase |= erase;
    if (std::ranges::none_of(window.invalid, [&](const QRect& other) { return other.contains(rect); })) {
        std::erase_if(window.invalid, [&](const QRect& other) { return rect.contains(other); });
        window.invalid.push_back(rect);
        if (window.invalid.size() > kMostInvalidRects) window.invalid = {Bounds(window.invalid)};
    }
    SchedulePaint(window);
}

std::shared_ptr<Surface> NewSurface(QSize size, QColor color) {
    auto surface = std::make_shared<Surface>(QImage(size.expandedTo({1, 1}), QImage::Format_RGB32));
    surface->image.fill(color);
    return surface;
}

}  // namespace

QColor platform::BackgroundOf(const Window& window) {
    if (window.backColor.isValid()) return window.backColor;
    if (const QColor color = ColorOf(window.kind.background); color.isValid()) return color;
    const WindowRef parent = Find(window.parent);
    return parent && window.kind.name != kDialogClass ? BackgroundOf(*parent) : kFace;
}

void platform::ResizeSurface(Window& window) {
    if (!window.IsPainted()) return;
    const std::shared_ptr<Surface> old =
        std::exchange(window.surface, NewSurface(window.client.size(), BackgroundOf(window)));
    if (old) QPainter(&window.surface->image).drawImage(0, 0, old->image);
    window.surface->changed = [canvas = window.clientWidget](const QRect& rect) {
        // On an enlarged desktop the colours at the edge run into the next pixel.
        if (canvas) canvas->update(rect.adjusted(-1, -1, 1, 1));
    };
    window.invalid.clear();
    AddInvalid(window, window.ClientArea(), true);
}

bool platform::EraseBackground(Window& window, HDC dc) {
    if (!window.kind.background && window.kind.name != kDialogClass) return false;
    const RECT client = FromQt(window.ClientArea());
    const HBRUSH brush = CreateSolidBrush(FromQt(BackgroundOf(window)));
    FillRect(dc, &client, brush);
    DeleteObject(brush);
    return true;
}

QRegion platform::TakeInvalid(Window& window) {
    window.beganPaint = true;
    window.erase = false;
    return Region(std::exchange(window.invalid, {}));
}

void platform::SendPaint(Window& window) {
    window.beganPaint = false;
    SendMessage(window.handle, WM_PAINT);
    // A procedure that draws without BeginPaint has answered all the same.
    if (!window.beganPaint) TakeInvalid(window);
}

void platform::PaintFamily(HWND parent) {
    std::vector<HWND> family = ChildWindows(parent);
    family.insert(family.begin(), parent);
    for (const HWND handle : family)
        if (const WindowRef window = Find(handle);
            window && !window->invalid.empty() && window->redraws && IsWindowVisible(handle))
            SendPaint(*window);
}

HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
    const WindowRef window = Find(handle);
    *paint = {};
    if (!window || !window->surface) return nullptr;
    const bool erase = window->erase;
    const QRegion region = TakeInvalid(*window);
    paint->hdc = OpenDc(window->surface, region);
    paint->rcPaint = FromQt(region.boundingRect());
    paint->fErase = erase && !SendMessage(handle, WM_ERASEBKGND, paint->hdc);
    return paint->hdc;
}

void EndPaint(HWND, const PAINTSTRUCT* paint) {
    CloseDc(paint->hdc);
}

HDC GetDC(HWND handle) {
    const WindowRef window = Find(handle);
    if (handle && !window) return nullptr;
    if (window && window->surface) return OpenDc(window->surface, window->ClientArea());
    return OpenDc(NewSurface({}, Qt::white), QRect(0, 0, 1, 1));
}

void ReleaseDC(HWND, HDC dc) {
    CloseDc(dc);
}

bool InvalidateRect(HWND handle, const RECT* rect, bool erase) {
    const WindowRef window = Find(handle);
    if (!window) return false;
    AddInvalid(*window, rect ? ToQt(*rect) : window->ClientArea(), erase);
    // What the controls of a dialog show is part of what the dialog shows.
    if (window->kind.name == kDialogClass && !rect)
        for (const HWND child : window->children) InvalidateRect(child, nullptr, erase);
    return true;
}

bool UpdateWindow(HWND window) {
    if (!IsWindow(window)) return false;
    PaintFamily(window);
    // Input only goes into the queue there, so nothing of the program runs.
    RunToolkit(QEventLoop::ExcludeSocketNotifiers);
    return true;
}

HBITMAP CaptureWindow(HWND handle) {
    PaintFamily(handle);
    const WindowRef window = Find(handle);
    return window ? BitmapFrom(Photograph(*window)) : nullptr;
}

QImage platform::Photograph(Window& window) {
    QImage image(window.place.size(), QImage::Format_RGB32);
    window.widget->render(&image);
    return image;
}
