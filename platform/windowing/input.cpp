// Takes keys and the mouse from the toolkit and turns them into messages.
#include <QApplication>
#include <QScrollBar>
#include <bitset>
#include <utility>

#include "platform/testing.h"
#include "platform/widgets/widgets.h"
#include "platform/windowing/core.h"

using namespace platform;

namespace {

constexpr UINT kHoverDelay = 400;
constexpr UINT kClearKey = 0x0C, kOtherKey = 0xE5;

constexpr std::pair<int, UINT> kKeys[] = {
    {Qt::Key_Backspace, VK_BACK},  {Qt::Key_Tab, VK_TAB},       {Qt::Key_Backtab, VK_TAB},
    {Qt::Key_Return, VK_RETURN},   {Qt::Key_Enter, VK_RETURN},  {Qt::Key_Shift, VK_SHIFT},
    {Qt::Key_Control, VK_CONTROL}, {Qt::Key_Alt, VK_MENU},      {Qt::Key_Escape, VK_ESCAPE},
    {Qt::Key_Space, VK_SPACE},     {Qt::Key_PageUp, VK_PRIOR},  {Qt::Key_PageDown, VK_NEXT},
    {Qt::Key_End, VK_END},         {Qt::Key_Home, VK_HOME},     {Qt::Key_Left, VK_LEFT},
    {Qt::Key_Up, VK_UP},           {Qt::Key_Right, VK_RIGHT},   {Qt::Key_Down, VK_DOWN},
    {Qt::Key_Insert, VK_INSERT},   {Qt::Key_Delete, VK_DELETE}, {Qt::Key_Plus, VK_ADD},
    {Qt::Key_Minus, VK_SUBTRACT},  {Qt::Key_Clear, kClearKey}};

std::bitset<256> gDown;
QPoint gPointer;
bool gAltAlone = false;  // Alt went down, and nothing else has happened since
DWORD gLeftAt = 0;       // when the last window of ours lost the keyboard; 0 while one has it

bool IsLetterOrDigit(int key) {
    return (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
}

// Ctrl+C is the same key in a Hebrew layout: there a letter key goes by its place on the keyboard.
int LatinKey(const QKeyEvent& event) {
    constexpr std::pair<u32, std::string_view> kRows[] = {{24, "QWERTYUIOP"}, {38, "ASDFGHJKL"}, {52, "ZXCVBNM"}};
    if (event.key() <= 0xFF || event.key() >= Qt::Key_Escape) return event.key();
    for (const auto& [firstCode, letters] : kRows)
        if (const u32 place = event.nativeScanCode() - firstCode; place < letters.size()) return letters[place];
    return event.key();
}

UINT VirtualKey(int key) {
    if (IsLetterOrDigit(key)) return key;
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12) return VK_F1 + key - Qt::Key_F1;
    const auto found = std::ranges::find(kKeys, key, &std::pair<int, UINT>::first);
    return found == std::end(kKeys) ? kOtherKey : found->second;
}

int ToolkitKey(UINT key) {
    if (IsLetterOrDigit(static_cast<int>(key))) return static_cast<int>(key);
    if (key >= VK_F1 && key <= VK_F12) return static_cast<int>(Qt::Key_F1 + key - VK_F1);
    const auto found = std::ranges::find(kKeys, key, &std::pair<int, UINT>::second);
    return found == std::end(kKeys) ? Qt::Key_unknown : found->first;
}

u32 KeyBits(Qt::KeyboardModifiers modifiers, Qt::MouseButtons buttons = {}) {
    return (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) | (modifiers & Qt::ControlModifier ? MK_CONTROL : 0) |
           (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (buttons & Qt::MiddleButton ? MK_MBUTTON : 0);
}

bool TakesInput(HWND handle) {
    const WindowRef window = Find(handle);
    return window && !window->Has(WS_DISABLED) && (!window->parent || TakesInput(window->parent));
}

bool IsKeyMessage(UINT message) {
    return message >= WM_KEYFIRST && message <= WM_KEYLAST;
}

bool IsButtonDown(UINT message) {
    return message >= WM_LBUTTONDOWN && message <= WM_MBUTTONDBLCLK && (message - WM_LBUTTONDOWN) % 3 != 1;
}

bool IsDoubleClick(UINT message) {
    return IsButtonDown(message) && (message - WM_LBUTTONDOWN) % 3 == 2;
}

// Alt that goes down and up alone means F10. Not where letters are typed: some desktops change the keyboard's language
// with Alt+Shift and show us only the Alt, and the next word would choose from the menu.
bool EndsAltAlone(const QKeyEvent& event) {
    const bool isAlt = event.key() == Qt::Key_Alt, goesDown = event.type() == QEvent::KeyPress;
    const bool wasAlone = std::exchange(gAltAlone, isAlt && goesDown && event.modifiers() == Qt::AltModifier);
    return wasAlone && isAlt && !goesDown && !(SendMessage(GetFocus(), WM_GETDLGCODE) & DLGC_WANTCHARS);
}

void QueueKey(const QKeyEvent& event) {
    // A key that is held goes down again and again, but comes up once.
    if (event.isAutoRepeat() && event.type() == QEvent::KeyRelease) return;
    const std::string text = FromQt(event.text());
    const bool typed = text.size() == 1 && (text != "?" || event.text() == "?") && text != "\x7F" &&
                       !(event.modifiers() & Qt::ControlModifier && u8(text[0]) >= ' ');
    const bool isSystemKey = event.modifiers() & Qt::AltModifier || event.key() == Qt::Key_F10;
    const UINT message = (isSystemKey ? WM_SYSKEYDOWN : WM_KEYDOWN) + (event.type() == QEvent::KeyRelease);
    const UINT key = VirtualKey(LatinKey(event));
    // Who presses Ctrl+V again because nothing has come yet means it once.
    const bool pastes = MakeKeyEvent(event.type(), key, KeyBits(event.modifiers()))->matches(QKeySequence::Paste);
    if (pastes && IsPasting()) return;
    if (EndsAltAlone(event)) QueueInput(nullptr, WM_SYSKEYDOWN, VK_F10, kFromUser, gPointer);
    QueueInput(nullptr, message, key, kFromUser | KeyBits(event.modifiers()) << 8 | (typed ? u8(text[0]) : 0),
               gPointer);
}

void QueueMouse(HWND window, const QSinglePointEvent& event) {
    gAltAlone &= event.type() == QEvent::MouseMove;
    const u32 keys = KeyBits(event.modifiers(), event.buttons());
    UINT message = event.button() == Qt::LeftButton    ? WM_LBUTTONDOWN
                   : event.button() == Qt::RightButton ? WM_RBUTTONDOWN
                                                       : WM_MBUTTONDOWN;
    int turn = 0;
    switch (event.type()) {
        case QEvent::MouseButtonRelease: message += 1; break;
        case QEvent::MouseButtonDblClick: message += 2; break;
        case QEvent::MouseMove: message = WM_MOUSEMOVE; break;
        case QEvent::Wheel:
            message = WM_MOUSEWHEEL;
            turn = static_cast<const QWheelEvent&>(event).angleDelta().y();
            break;
        default: break;
    }
    // Through our own idea of the window's place, so that client coordinates are right while a move is under way.
    const WindowRef target = Find(window);
    gPointer = ClientOrigin(*target) + target->clientWidget->mapFromGlobal(event.globalPosition().toPoint());
    if (message != WM_MOUSEWHEEL || turn != 0)
        QueueInput(window, message, MAKEWPARAM(keys, turn), kFromUser | keys << 8, gPointer);
}

// Whoever turns to a window that waits for a modal dialog gets that dialog.
void ShowWhatBlocks(HWND window) {
    QWidget* dialog = nullptr;
    for (WindowRef blocked = RootOf(window); blocked && blocked->Has(WS_DISABLED) && blocked->blocker;
         blocked = Find(WindowOfWidget(dialog)))
        dialog = blocked->blocker;
    if (!dialog) return;
    dialog->setWindowState(dialog->windowState() & ~Qt::WindowMinimized);
    dialog->raise();
    dialog->activateWindow();
}

// Whoever double-clicks a button does not mean what has come under the pointer since the first click.
bool IsStrayClick(HWND window, QEvent::Type type) {
    static HWND pressed = nullptr;
    if (type == QEvent::MouseButtonPress) pressed = window;
    return type == QEvent::MouseButtonDblClick && window != pressed;
}

// Choosing a window with Alt+Tab also takes the keyboard from all, but not for long.
bool WasAway() {
    constexpr DWORD kChoosing = 2000;  // milliseconds
    const DWORD leftAt = std::exchange(gLeftAt, 0);
    return leftAt != 0 && GetTickCount() - leftAt > kChoosing;
}

// Returns whether the event is used up.
bool FilterInput(HWND window, QObject* receiver, QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    const bool isBar = qobject_cast<QMenuBar*>(receiver) || qobject_cast<QScrollBar*>(receiver);
    if (isKey) {
        if (qobject_cast<QMenuBar*>(receiver)) return false;
        // What an open menu has no use for is passed on by the menu bar. It was meant for no field.
        if (qobject_cast<QMenu*>(QApplication::activePopupWidget())) return true;
        QueueKey(*static_cast<QKeyEvent*>(event));
        return true;
    }
    if (IsStrayClick(window, event->type())) return true;
    if (!TakesInput(window)) {
        if (event->type() == QEvent::MouseButtonPress) ShowWhatBlocks(window);
        return true;
    }
    if (isBar) return false;
    QueueMouse(window, *static_cast<QSinglePointEvent*>(event));
    const WindowRef target = Find(window);
    // Who turns the wheel on a date or a slider that has no focus meant the list beside it.
    const bool isSlip = event->type() == QEvent::Wheel && target->kind.name != "EDIT" && GetFocus() != window;
    // The toolkit's own controls see the mouse at once; their procedures hear of it afterwards.
    return target->IsPainted() || GetCapture() || isSlip;
}

class InputFilter : public QObject {
    using QObject::QObject;

    bool eventFilter(QObject* receiver, QEvent* event) override {
        const HWND window = IsForwarding() ? nullptr : WindowOfWidget(receiver);
        if (!window) return false;
        const bool isFrame = static_cast<QWidget*>(receiver)->isWindow();
        switch (event->type()) {
            case QEvent::KeyPress:
            case QEvent::KeyRelease:
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonRelease:
            case QEvent::MouseButtonDblClick:
            case QEvent::MouseMove:
            case QEvent::Wheel: return FilterInput(window, receiver, event);
            case QEvent::ShortcutOverride:  // access keys wait in the queue like all keys
                event->setAccepted(static_cast<QKeyEvent*>(event)->modifiers() & Qt::AltModifier);
                return event->isAccepted();
            case QEvent::ContextMenu: return !TakesInput(window);
            case QEvent::InputMethod:
                for (const u8 character : FromQt(static_cast<QInputMethodEvent*>(event)->commitString()))
                    QueueInput(nullptr, WM_CHAR, character, kFromUser, gPointer);
                return true;
            case QEvent::Leave:
                if (receiver == Find(window)->clientWidget) QueueInput(window, WM_MOUSELEAVE, 0, 0, gPointer);
                return false;
            case QEvent::Close:
                event->ignore();
                if (IsWindowEnabled(window)) QueueInput(window, WM_CLOSE, 0, 0, gPointer);
                return true;
            case QEvent::Move:
            case QEvent::Resize:
                gAltAlone &= !isFrame;
                if (isFrame) QueueInput(window, kToolkitMoved, 0, 0, gPointer);
                return false;
            case QEvent::WindowStateChange: FollowMinimising(*Find(window)); return false;
            case QEvent::WindowActivate:
                // Without a screen every window that is shown is reported as activated.
                if (!isFrame || QGuiApplication::platformName() == "offscreen") return false;
                QueueInput(window, kToolkitActivated, WasAway(), 0, gPointer);
                ShowWhatBlocks(window);  // the keys go there
                return false;
            case QEvent::WindowDeactivate:
                gAltAlone = false;
                gLeftAt = QApplication::activeWindow() ? 0 : GetTickCount();
                if (isFrame && GetCapture() && QGuiApplication::platformName() != "offscreen")
                    QueueInput(GetCapture(), WM_CANCELMODE, 0, 0, gPointer);
                return false;
            default: return false;
        }
    }
};

void NoteKeys(const MSG& message) {
    const u32 keys = message.input >> 8;
    if (!IsKeyMessage(message.message)) {
        gDown[VK_LBUTTON] = keys & MK_LBUTTON;
        gDown[VK_RBUTTON] = keys & MK_RBUTTON;
    } else if (message.message != WM_CHAR) {
        gDown[message.wParam] = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
        if (gDown[message.wParam]) NoteTyping(message);
    }
    gDown[VK_SHIFT] = keys & MK_SHIFT;
    gDown[VK_CONTROL] = keys & MK_CONTROL;
    gDown[VK_MENU] = message.message == WM_SYSKEYDOWN;
}

}  // namespace

void platform::WatchInput() {
    qApp->installEventFilter(new InputFilter(qApp));
}

void platform::SettleInput(MSG& message, bool taken) {
    if (!(message.input & kFromUser)) {
        if (taken && message.message == WM_MOUSELEAVE) CancelLater(message.hwnd, WM_MOUSEHOVER);
        return;
    }
    if (taken) NoteKeys(message);
    if (IsKeyMessage(message.message) && !HearsKeys())
        message.message = WM_NULL;  // nor does it reach the main window as an accelerator
    if (IsKeyMessage(message.message))
        message.hwnd = GetFocus() ? GetFocus() : GetActiveWindow();
    else if (GetCapture())
        message.hwnd = GetCapture();

    const WindowRef window = TakesInput(message.hwnd) ? Find(message.hwnd) : nullptr;
    if (!window) message.hwnd = nullptr;
    if (!window || IsKeyMessage(message.message)) return;
    POINT point = message.pt;
    if (message.message != WM_MOUSEWHEEL) ScreenToClient(message.hwnd, &point);
    message.lParam = MAKELPARAM(point.x, point.y);
    if (IsDoubleClick(message.message) && !(window->kind.style & CS_DBLCLKS)) message.message -= 2;
}

void platform::BeforeMouseMessage(const MSG& message) {
    PointAt(message.hwnd);
    if (message.message == WM_MOUSEMOVE) SendLater(message.hwnd, WM_MOUSEHOVER, kHoverDelay, message.lParam);
    if (GetCapture()) return;
    SendMessage(message.hwnd, WM_SETCURSOR, message.hwnd, MAKELPARAM(1, message.message));
    if (!IsButtonDown(message.message)) return;
    if (const WindowRef root = RootOf(message.hwnd)) ActivateByUser(root->handle, message.time, true);
}

std::unique_ptr<QKeyEvent> platform::MakeKeyEvent(QEvent::Type type, UINT key, WPARAM keys, const QString& text) {
    const Qt::KeyboardModifiers modifiers = (keys & MK_SHIFT ? Qt::ShiftModifier : Qt::NoModifier) |
                                            (keys & MK_CONTROL ? Qt::ControlModifier : Qt::NoModifier) |
                                            (keys & MK_ALT ? Qt::AltModifier : Qt::NoModifier);
    return std::make_unique<QKeyEvent>(type, ToolkitKey(key), modifiers, text);
}

WPARAM platform::HeldKeys() {
    return (gDown[VK_SHIFT] ? MK_SHIFT : 0) | (gDown[VK_CONTROL] ? MK_CONTROL : 0);
}

int GetKeyState(UINT key) {
    return key < gDown.size() && gDown[key] ? INT16_MIN : 0;
}

bool GetCursorPos(POINT* point) {
    const QPoint pointer = QGuiApplication::platformName() == "offscreen" ? gPointer : QCursor::pos();
    *point = {pointer.x(), pointer.y()};
    return true;
}

bool SetCursorPos(int x, int y) {
    gPointer = {x, y};
    if (QGuiApplication::platformName() != "offscreen")
        QCursor::setPos(gPointer);
    else if (const HWND window = WindowFromPoint({x, y}))
        QueueInput(window, WM_MOUSEMOVE, 0, kFromUser, gPointer);
    return true;
}
