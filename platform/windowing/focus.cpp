// The active window, the keyboard focus and the mouse capture. They are ours; the toolkit is only told.
#include <QApplication>
#include <optional>
#include <utility>

#include "platform/windowing/core.h"

using namespace platform;

namespace {

constexpr DWORD kOneClick = 300, kAnswer = 100;  // milliseconds

HWND gActive = nullptr, gFocus = nullptr, gCapture = nullptr, gFocusBeforeClick = nullptr;
bool gIsStarting = true;  // until the window manager has given a window of ours the keyboard
DWORD gAskedAt = 0;       // when we have asked it for that
bool gHearsKeys = true;

bool IsWithin(HWND window, const Window& family) {
    return window == family.handle || IsChild(family.handle, window);
}

// A window that waits for a dialog of the toolkit stands for that, which gets the keyboard in its place.
bool CanActivate(HWND handle) {
    const WindowRef window = Find(handle);
    const bool isBlocked = window && window->Has(WS_DISABLED) && !(window->blocker && !WindowOfWidget(window->blocker));
    return window && !window->dying && window->Has(WS_VISIBLE) && !isBlocked && !(window->exStyle & WS_EX_NOACTIVATE);
}

void MoveFocus(HWND handle) {
    if (handle == gFocus) return;
    const HWND before = std::exchange(gFocus, handle);
    SendMessage(before, WM_KILLFOCUS, handle);
    const WindowRef window = Find(handle);
    if (!window || gFocus != handle) return;
    RootOf(handle)->lastFocus = handle;
    window->clientWidget->setFocus();
    SendMessage(handle, WM_SETFOCUS, before);
}

// Where there is no window manager, nobody else keeps the owned and the topmost windows above.
void BringForward(const Window& window) {
    if (!HasKeyboard()) return QApplication::alert(window.widget);
    const std::vector<HWND> order = TopLevelWindows();
    for (auto above = std::find(order.rbegin(), order.rend(), window.handle); above != order.rend(); ++above)
        if (IsWindowVisible(*above)) Raise(*Find(*above)->widget);
    window.widget->activateWindow();
    gAskedAt = GetTickCount();
}

// The operator goes on where he was, but an alarm never gets the keyboard by itself: the next key might close it.
bool CanGoOnIn(HWND window) {
    const WindowRef root = RootOf(window);
    return root && !(root->exStyle & WS_EX_TOPMOST) && CanActivate(root->handle);
}

HWND NextToActivate(const Window& leaving) {
    if (CanGoOnIn(leaving.activeBefore)) return leaving.activeBefore;
    // The owner, or the modal dialog for which it waits.
    for (WindowRef next = Find(leaving.owner); next; next = Find(WindowOfWidget(next->blocker)))
        if (CanActivate(next->handle)) return next->handle;
    for (const HWND other : TopLevelWindows())
        if (other != leaving.handle && CanGoOnIn(other) && !Find(other)->isUnread) return other;
    return nullptr;
}

}  // namespace

// Between two windows of ours there may be a moment without any. The toolkit's focusWindow() is no measure: once a menu
// has been used it is null until another window gets the keyboard.
bool platform::HasKeyboard() {
    return QApplication::activeWindow() || gIsStarting || GetTickCount() - gAskedAt < kOneClick ||
           QGuiApplication::platformName() == "offscreen";
}

void platform::Activate(HWND handle, bool tellToolkit) {
    if (handle == gActive || !CanActivate(handle)) return;
    const WindowRef window = Find(handle);
    const HWND before = window->activeBefore = std::exchange(gActive, handle);
    RaiseInOrder(*window);
    if (tellToolkit) BringForward(*window);
    SendMessage(before, WM_ACTIVATE, WA_INACTIVE, handle);
    SendMessage(handle, WM_ACTIVATE, WA_ACTIVE, before);
    const HWND last = window->lastFocus;
    if (gActive == handle && !IsWithin(gFocus, *window))
        MoveFocus(IsWindowVisible(last) && IsWindowEnabled(last) ? last : handle);
}

// A window manager activates a window that is clicked, and we hear of that before we hear of the click.
void platform::ActivateByUser(HWND window, DWORD time, bool byClick, bool wasAway) {
    static std::optional<DWORD> activatedByManager;
    gIsStarting = false;
    // Some managers give the keyboard of a window that vanishes to its owner, whatever they have been asked. No user is
    // as quick.
    const bool isMistaken = !byClick && window == GetWindow(gActive, GW_OWNER) && GetTickCount() - gAskedAt < kAnswer;
    if (isMistaken) return Find(gActive)->widget->activateWindow();
    // When another program closes, the manager gives the keyboard to whatever lies on top. If that is an alarm, the
    // next key might close it unread: it hears none until the user has clicked it, or comes to it from another window
    // of ours. Where there is a field for it, he may write at once.
    const WindowRef given = Find(window);
    wasAway |= !byClick && HasParted(window);  // still, behind another alarm that he has closed
    const bool isField =
        GetClassName(given->lastFocus) == "EDIT" && !(GetWindowLong(given->lastFocus, GWL_STYLE) & ES_READONLY);
    gHearsKeys = !wasAway || !given->isUnread || isField;
    if (gHearsKeys) given->isUnread = false;
    if (byClick) {
        if (!activatedByManager || time - *activatedByManager > kOneClick) gFocusBeforeClick = gFocus;
        activatedByManager.reset();
    } else if (window != gActive) {  // and not what we have activated ourselves
        gFocusBeforeClick = gFocus;
        activatedByManager = time;
    }
    Activate(window, byClick);
}

void platform::GiveUpFocus(const Window& window) {
    if (IsWithin(gCapture, window)) gCapture = nullptr;
    if (gActive == window.handle) {
        Activate(NextToActivate(window), GetForegroundWindow() != nullptr);
        if (gActive == window.handle) {
            gActive = nullptr;
            gIsStarting = true;
        }
    }
    if (IsWithin(gFocus, window))
        MoveFocus(window.dying && window.parent && Find(window.parent)->dying ? gActive : window.parent);
}

bool platform::HearsKeys() {
    return gHearsKeys;
}

HWND SetFocus(HWND window) {
    const HWND before = gFocus;
    const WindowRef root = RootOf(window);
    if (window && (!root || !IsWindowEnabled(window))) return nullptr;
    if (root) {
        // A window that is not shown yet gets the focus there when it is.
        root->lastFocus = window;
        Activate(root->handle, true);
        if (gActive != root->handle) return before;
        if (gFocus != before && IsChild(window, gFocus)) return before;  // it has passed the focus on
    }
    MoveFocus(window);
    return before;
}

HWND GetFocus() {
    return gFocus;
}

HWND GetFocusBeforeClick() {
    return IsWindowVisible(gFocusBeforeClick) && CanGoOnIn(gFocusBeforeClick) ? gFocusBeforeClick : gFocus;
}

HWND SetActiveWindow(HWND window) {
    const HWND before = gActive;
    if (const WindowRef root = RootOf(window)) Activate(root->handle, true);
    return before;
}

HWND GetActiveWindow() {
    return gActive;
}

HWND GetForegroundWindow() {
    return HasKeyboard() && !HasParted(gActive) ? gActive : nullptr;
}

bool SetForegroundWindow(HWND window) {
    const WindowRef root = RootOf(window);
    if (!root) return false;
    Activate(root->handle, false);
    BringForward(*root);
    return true;
}

void FlashWindow(HWND window) {
    if (const WindowRef root = RootOf(window)) QApplication::alert(root->widget);
}

HWND SetCapture(HWND window) {
    return std::exchange(gCapture, IsWindow(window) ? window : nullptr);
}

HWND GetCapture() {
    return gCapture;
}

void ReleaseCapture() {
    gCapture = nullptr;
}
