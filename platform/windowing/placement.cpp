// Where windows are, how they are stacked, and whether they are shown and enabled.
#include <QApplication>
#include <QScreen>
#include <QWindow>
#include <ranges>
#include <utility>

#include "platform/internal/toolkit.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

constexpr UINT kResizeEndDelay = 200;

// Without a screen the toolkit makes up a tiny one; tests deserve a dispatcher's.
QRect Screen(bool withoutPanels) {
    if (QGuiApplication::platformName() == "offscreen") return {0, 0, 1920, 1080};
    return withoutPanels ? QGuiApplication::primaryScreen()->availableGeometry()
                         : QGuiApplication::primaryScreen()->geometry();
}

void LimitSize(Window& window) {
    if (!window.IsTopLevel()) return;
    MINMAXINFO limits{{0, 0}, {QWIDGETSIZE_MAX, QWIDGETSIZE_MAX}};
    if (!window.Has(WS_THICKFRAME)) return window.widget->setFixedSize(window.place.size());
    SendMessage(window.handle, WM_GETMINMAXINFO, 0, &limits);
    const QSize room = Screen(true).size() - QSize(0, kTitleBarRoom);
    window.widget->setMinimumSize(QSize(limits.ptMinTrackSize.x, limits.ptMinTrackSize.y).boundedTo(room));
    window.widget->setMaximumSize(limits.ptMaxTrackSize.x, limits.ptMaxTrackSize.y);
    window.place.setSize(
        window.place.size().expandedTo(window.widget->minimumSize()).boundedTo(window.widget->maximumSize()));
}

void Announce(Window& window, QRect before) {
    LayOutClient(window);
    if (window.place.topLeft() != before.topLeft())
        SendMessage(window.handle, WM_MOVE, 0, MAKELPARAM(window.place.x(), window.place.y()));
}

void Place(Window& window, QRect place) {
    if (window.kind.name == "COMBOBOX") place.setHeight(TakeComboHeight(window, place.height()));
    if (place == window.place) return;
    const QRect before = std::exchange(window.place, place);
    LimitSize(window);
    window.widget->setGeometry(window.place);
    Announce(window, before);
}

bool IsOrHasOwner(HWND window, HWND owner) {
    while (window && window != owner) window = GetWindow(window, GW_OWNER);
    return window != nullptr;
}

// On the screen, without the keyboard, and with the windows that it owns: a question that lay under it would still be
// answered by the next key.
void RaiseWithOwned(const Window& window) {
    if (!window.IsTopLevel()) return Raise(*window.widget);
    // One that has parted is no program of its own, to which Alt+Tab would lead.
    if (window.exStyleAtOwner) KeepOutOfTaskbar(*window.widget);
    for (const HWND other : std::views::reverse(TopLevelWindows()))
        if (IsWindowVisible(other) && IsOrHasOwner(other, window.handle)) Raise(*Find(other)->widget);
}

// Some window managers put a window that appears without the keyboard below the one that has it, even when they have
// been asked before to raise it. What is asked once it has appeared counts.
void RaiseOnceItAppears(const Window& window) {
    struct Appearance : QObject {
        Appearance(QWindow* native, HWND raised) : QObject(native), handle(raised) { native->installEventFilter(this); }
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() != QEvent::Expose) return false;
            deleteLater();
            if (const WindowRef raised = Find(std::exchange(handle, nullptr))) RaiseWithOwned(*raised);
            return false;
        }
        HWND handle;
    };
    if (QWindow* native = window.widget->windowHandle()) new Appearance(native, window.handle);
}

// The old native window would keep the place in the order, and the state, in which the window manager had it.
void RenewNativeWindow(Window& window, HWND owner) {
    window.widget->setParent(WidgetOf(owner), FlagsOf(window));
    if (QWindow* native = window.widget->windowHandle()) {
        native->destroy();
        native->setWindowStates(Qt::WindowNoState);
    }
    window.widget->setWindowState(Qt::WindowNoState);
    window.widget->setGeometry(window.place);
    window.widget->setAttribute(Qt::WA_ShowWithoutActivating);
    window.widget->setVisible(window.Has(WS_VISIBLE));
    if (window.Has(WS_VISIBLE)) RaiseWithOwned(window);
}

// A window manager ties an owned window to its owner: it hides the one with the other, or brings both up. So what comes
// by itself while the user is in another program is a window of its own, above all, until he turns to this one.
void PartFromOwner(Window& window) {
    if (!window.exStyleAtOwner) {
        window.exStyleAtOwner = window.exStyle;
        window.exStyle |= WS_EX_TOPMOST;
        RenewNativeWindow(window, nullptr);
    }
}

void ComeByItself(Window& window) {
    if (!window.owner || window.widget->windowType() == Qt::ToolTip) return;
    window.isUnread |= !HasKeyboard() || window.handle != GetActiveWindow();
    if (!IsZoomed(window.handle)) Place(window, WithinScreen(window.place));
    if (IsIconic(window.owner) || !HasKeyboard() || HasParted(GetActiveWindow())) PartFromOwner(window);
    // Also when it stays with its owner, which GNOME shows on every workspace when it is on a second screen.
    MoveToCurrentWorkspace(*window.widget);
}

void Restack(Window& window, HWND after) {
    if (after == HWND_TOPMOST || after == HWND_NOTOPMOST) {
        const DWORD before = std::exchange(
            window.exStyle, (window.exStyle & ~WS_EX_TOPMOST) | (after == HWND_TOPMOST ? WS_EX_TOPMOST : 0));
        if (before != window.exStyle && window.IsTopLevel()) {
            // Not setWindowFlags: that makes a new native window, which loses the windows that it owns.
            window.widget->overrideWindowFlags(FlagsOf(window));
            if (QWindow* native = window.widget->windowHandle()) native->setFlags(FlagsOf(window));
        }
    }
    std::vector<HWND>& siblings = SiblingsOf(window);
    if (after == window.handle) return;
    if (after == HWND_BOTTOM || std::ranges::count(siblings, after)) {
        std::erase(siblings, window.handle);
        siblings.insert(after == HWND_BOTTOM ? siblings.end() : std::ranges::find(siblings, after) + 1, window.handle);
        if (after == HWND_BOTTOM) window.widget->lower();
        return;
    }
    RaiseInOrder(window);
    RaiseWithOwned(window);
}

// The toolkit closes an open menu whenever a window appears. A window that leaves the keyboard where it is must leave
// the menu too, or the click that was meant for an item lands on whatever lay under it.
void ShowBesideOpenMenu(QWidget& widget) {
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::Close) event->ignore();
            return event->type() == QEvent::Close;
        }
    } refusesToClose;
    qApp->installEventFilter(&refusesToClose);
    widget.setVisible(true);
}

void SetShown(Window& window, bool shown, bool activates) {
    if (shown == window.Has(WS_VISIBLE)) return;
    SendMessage(window.handle, WM_SHOWWINDOW, shown);
    if (!IsWindow(window.handle)) return;
    window.style = shown ? window.style | WS_VISIBLE : window.style & ~WS_VISIBLE;
    if (shown) {
        LimitSize(window);
        // A window manager may have moved it when it vanished.
        if (window.IsTopLevel() && !IsZoomed(window.handle)) window.widget->setGeometry(window.place);
        RaiseInOrder(window);
        window.widget->setAttribute(Qt::WA_ShowWithoutActivating, !activates || !HasKeyboard());
        SchedulePaint(window);
        for (const HWND child : ChildWindows(window.handle)) SchedulePaint(*Find(child));
    }
    // Before it goes: the window manager gives the keyboard of a window that has vanished to any other.
    if (!shown) GiveUpFocus(window);
    if (!IsWindow(window.handle)) return;
    if (shown && !activates && QApplication::activePopupWidget())
        ShowBesideOpenMenu(*window.widget);
    else
        window.widget->setVisible(shown);
    if (shown && !activates && window.IsTopLevel()) {
        RaiseWithOwned(window);
        RaiseOnceItAppears(window);
    }
}

HWND DeepestAt(const std::vector<HWND>& windows, POINT point) {
    for (const HWND window : windows) {
        RECT rect;
        if (!IsWindowVisible(window) || !GetWindowRect(window, &rect) || !PtInRect(&rect, point) ||
            IsGroupBox(*Find(window)))
            continue;
        const HWND child = DeepestAt(Find(window)->children, point);
        return child ? child : window;
    }
    return nullptr;
}

}  // namespace

void platform::LayOutClient(Window& window) {
    QRect client(QPoint(), window.place.size());
    if (window.widget != window.clientWidget) {
        if (window.style & (WS_BORDER | WS_DLGFRAME) && !window.Has(WS_CAPTION)) client.adjust(1, 1, -1, -1);
        if (window.menuBar) window.menuBar->setGeometry(client.x(), client.y(), client.width(), kMenuBarHeight);
        client = client.marginsRemoved(window.bars + QMargins(0, window.menuBar ? kMenuBarHeight : 0, 0, 0));
        client.setSize(client.size().expandedTo({0, 0}));
        window.clientWidget->setGeometry(client);
    }
    const QRect before = std::exchange(window.client, client);
    if (client.size() == before.size() && window.created) return;
    ResizeSurface(window);
    if (window.created)
        SendMessage(window.handle, WM_SIZE, IsZoomed(window.handle) ? SIZE_MAXIMIZED : SIZE_RESTORED,
                    MAKELPARAM(client.width(), client.height()));
}

void platform::AdoptToolkitPlace(Window& window) {
    if (!window.Has(WS_VISIBLE)) return;
    const QRect before = std::exchange(window.place, window.widget->geometry());
    if (before.size() != window.place.size()) SendLater(window.handle, WM_EXITSIZEMOVE, kResizeEndDelay);
    // The list of a combo box would be left behind.
    if (before != window.place && GetWindow(GetCapture(), GW_OWNER) == window.handle)
        SendMessage(GetCapture(), WM_CANCELMODE);
    Announce(window, before);
}

// The window manager hides owned windows with their owner, but it does not know of notes and tips.
void platform::FollowMinimising(const Window& owner) {
    for (const HWND handle : TopLevelWindows())
        if (const WindowRef window = Find(handle);
            window->owner == owner.handle && window->widget->windowType() == Qt::ToolTip)
            window->widget->setVisible(window->Has(WS_VISIBLE) && !IsIconic(owner.handle));
}

void platform::ReturnToOwners(HWND active) {
    if (HasParted(active)) return;
    bool keepsKeyboard = false;
    for (const HWND handle : TopLevelWindows()) {
        const WindowRef window = Find(handle);
        if (!window || !window->exStyleAtOwner || IsIconic(window->owner)) continue;
        window->exStyle = *std::exchange(window->exStyleAtOwner, {});
        keepsKeyboard |= HasKeyboard();
        RenewNativeWindow(*window, window->owner);
    }
    // For a native window that has gone, some window managers give the keyboard to another program.
    const WindowRef writing = Find(GetActiveWindow());
    if (keepsKeyboard && writing) writing->widget->activateWindow();
}

bool platform::HasParted(HWND window) {
    while (window && !Find(window)->exStyleAtOwner) window = GetWindow(window, GW_OWNER);
    return window != nullptr;
}

QPoint platform::ClientOrigin(const Window& window) {
    const WindowRef parent = Find(window.parent);
    return window.place.topLeft() + window.client.topLeft() + (parent ? ClientOrigin(*parent) : QPoint());
}

// The order of children is that of the Tab key, and stays. A window takes the windows that it owns up with it.
void platform::RaiseInOrder(const Window& window) {
    if (!window.IsTopLevel()) return;
    const auto isRaised = [&](HWND other) { return IsOrHasOwner(other, window.handle); };
    const auto isTopmost = [](HWND other) { return GetWindowLong(other, GWL_EXSTYLE) & WS_EX_TOPMOST; };
    std::vector<HWND> order = TopLevelWindows();
    std::ranges::stable_partition(order, isRaised);
    std::ranges::stable_partition(order, isTopmost);
    SiblingsOf(window) = order;
}

bool ShowWindow(HWND handle, int command) {
    const WindowRef window = Find(handle);
    if (!window) return false;
    const bool wasShown = window->Has(WS_VISIBLE);
    const bool minimizes = command == SW_MINIMIZE;
    const bool activates = window->IsTopLevel() && command != SW_HIDE && command != SW_SHOWNA &&
                           command != SW_SHOWNOACTIVATE && !minimizes;
    if (window->IsTopLevel()) {
        if (command != SW_HIDE && !minimizes && !(activates && HasKeyboard())) ComeByItself(*window);
        // The widget forgets that a window was maximised when the program minimises it; the native window does not.
        const QWindow* native = window->widget->windowHandle();
        const Qt::WindowStates state = native ? native->windowStates() : window->widget->windowState();
        if (minimizes) window->widget->setWindowState(state | Qt::WindowMinimized);
        if (command == SW_RESTORE || command == SW_SHOWNORMAL || (command == SW_SHOWNOACTIVATE && IsIconic(handle)))
            window->widget->setWindowState(state & ~(IsIconic(handle) ? Qt::WindowMinimized : Qt::WindowMaximized));
        if (command == SW_MAXIMIZE && QGuiApplication::platformName() != "offscreen")
            window->widget->setWindowState(Qt::WindowMaximized);
    }
    SetShown(*window, command != SW_HIDE, activates);
    if (activates) Activate(handle, true);
    if (activates && HasKeyboard()) ReturnToOwners(handle);
    return wasShown;
}

bool IsWindowVisible(HWND handle) {
    const WindowRef window = Find(handle);
    return window && window->Has(WS_VISIBLE) && (!window->parent || IsWindowVisible(window->parent));
}

bool IsIconic(HWND handle) {
    const WindowRef window = Find(handle);
    return window && window->widget->isMinimized();
}

bool IsZoomed(HWND handle) {
    const WindowRef window = Find(handle);
    return window && window->widget->isMaximized();
}

bool EnableWindow(HWND handle, bool enable) {
    const WindowRef window = Find(handle);
    if (!window) return false;
    const bool wasDisabled = window->Has(WS_DISABLED);
    if (wasDisabled != enable) return wasDisabled;
    window->style ^= WS_DISABLED;
    if (!window->IsPainted()) window->widget->setEnabled(enable);
    if (!enable) SendMessage(handle, WM_CANCELMODE);
    if (!enable && !window->IsTopLevel()) GiveUpFocus(*window);
    SendMessage(handle, WM_ENABLE, enable);
    return wasDisabled;
}

bool IsWindowEnabled(HWND handle) {
    const WindowRef window = Find(handle);
    return window && !window->Has(WS_DISABLED);
}

bool SetWindowPos(HWND handle, HWND insertAfter, int x, int y, int width, int height, UINT flags) {
    const WindowRef window = Find(handle);
    if (!window) return false;
    if (!(flags & SWP_NOZORDER)) Restack(*window, insertAfter);
    Place(*window, {flags & SWP_NOMOVE ? window->place.topLeft() : QPoint(x, y),
                    flags & SWP_NOSIZE ? window->place.size() : QSize(std::max(width, 0), std::max(height, 0))});
    if (flags & SWP_SHOWWINDOW) ShowWindow(handle, flags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
    return true;
}

bool MoveWindow(HWND window, int x, int y, int width, int height, bool) {
    return SetWindowPos(window, nullptr, x, y, width, height, SWP_NOZORDER);
}

bool BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

bool GetWindowRect(HWND handle, RECT* rect) {
    const WindowRef window = Find(handle);
    *rect = window ? FromQt(QRect(ClientOrigin(*window) - window->client.topLeft(), window->place.size())) : RECT{};
    return window != nullptr;
}

bool GetClientRect(HWND handle, RECT* rect) {
    const WindowRef window = Find(handle);
    *rect = window ? FromQt(window->ClientArea()) : RECT{};
    return window != nullptr;
}

bool ClientToScreen(HWND handle, POINT* point) {
    const WindowRef window = Find(handle);
    const QPoint origin = window ? ClientOrigin(*window) : QPoint();
    *point = {point->x + origin.x(), point->y + origin.y()};
    return window != nullptr;
}

bool ScreenToClient(HWND window, POINT* point) {
    POINT origin{};
    const bool exists = ClientToScreen(window, &origin);
    *point = {point->x - origin.x, point->y - origin.y};
    return exists;
}

HWND WindowFromPoint(POINT screenPoint) {
    return DeepestAt(TopLevelWindows(), screenPoint);
}

RECT GetWorkArea() {
    return FromQt(Screen(true));
}

RECT platform::WorkAreaAround(QPoint point) {
    const QScreen* screen = QGuiApplication::screenAt(point);
    return screen && screen != QGuiApplication::primaryScreen() ? FromQt(screen->availableGeometry()) : GetWorkArea();
}

QRect platform::WithinScreen(QRect place) {
    const RECT screen = WorkAreaAround(place.center());
    place.moveTo(std::max(screen.left, std::min(place.x(), screen.right - place.width())),
                 std::max(screen.top + kTitleBarRoom, std::min(place.y(), screen.bottom - place.height())));
    return place;
}

bool IsRectOnAnyScreen(const RECT& rect) {
    return Screen(false).intersects(ToQt(rect)) ||
           std::ranges::any_of(QGuiApplication::screens(),
                               [&](QScreen* screen) { return screen->geometry().intersects(ToQt(rect)); });
}
