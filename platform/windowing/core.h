// The record behind a window handle, and what the files of the window system ask of each other.
#pragma once

#include <QEventLoop>
#include <QKeyEvent>
#include <QMenuBar>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "platform/controls.h"
#include "platform/internal/convert.h"
#include "platform/internal/surface.h"
#include "platform/window.h"

namespace platform {

struct Window;

struct WindowClass {
    std::string name;
    WNDPROC procedure = nullptr;
    UINT style = 0;
    HCURSOR cursor = nullptr;
    HICON icon = nullptr;
    HBRUSH background = nullptr;
    std::string menuName;
    // Set for the controls that are widgets of the toolkit. All other windows are drawn into a kept picture.
    QWidget* (*makeWidget)(Window&) = nullptr;
};

struct Window {
    HWND handle = nullptr;
    WindowClass kind;
    WNDPROC procedure = nullptr;
    DWORD style = 0, exStyle = 0;
    int id = 0;
    std::string text;
    std::map<int, LPARAM> longs;
    std::map<std::string, LPARAM> properties;
    std::string (*readText)(Window&) = nullptr;  // set by the controls whose text the user changes
    bool created = false, dying = false;

    HWND parent = nullptr;                // of a child
    HWND owner = nullptr;                 // of a top-level window
    std::optional<DWORD> exStyleAtOwner;  // while it has parted from that, see PartFromOwner
    std::vector<HWND> children;
    HWND lastFocus = nullptr;  // of a top-level window
    HWND activeBefore = nullptr;
    bool isUnread = false;  // it has come by itself, and the user has not turned to it
    HMENU menu = nullptr;
    QPointer<QWidget> blocker;  // the modal dialog for which it was last disabled

    QRect place;                             // in the parent's client area, or on the screen
    QRect client;                            // within the window
    QMargins bars;                           // taken from the client area by a scroll bar
    QPointer<QWidget> widget, clientWidget;  // the same, unless the window has a frame
    QPointer<QMenuBar> menuBar;

    std::shared_ptr<Surface> surface;
    std::vector<QRect> invalid;
    bool erase = false, redraws = true, awaitsPaint = false, beganPaint = false;
    u64 paintedInRound = 0;
    HFONT font = nullptr;
    QColor textColor, backColor;  // invalid: the usual ones

    std::shared_ptr<void> state;  // of the class's own procedure

    bool Has(DWORD styles) const { return (style & styles) == styles; }
    bool IsTopLevel() const { return !parent; }
    bool IsPainted() const { return !kind.makeWidget; }
    bool RunsFromRight() const { return exStyle & WS_EX_RTLREADING; }
    QRect ClientArea() const { return {QPoint(), client.size()}; }

    template <class T>
    T& State() {
        if (!state) state = std::make_shared<T>();
        return *static_cast<T*>(state.get());
    }
};

// Whoever holds one keeps the record alive, also when the window is destroyed meanwhile.
using WindowRef = std::shared_ptr<Window>;

constexpr const char* kDialogClass = "#32770";
constexpr int kMenuBarHeight = 26, kTitleBarRoom = 32;

// window.cpp
WindowRef Find(HWND window);
WindowRef RootOf(HWND window);
void AddClass(WindowClass kind);
std::vector<HWND>& SiblingsOf(const Window& window);  // from the top down, itself included
void NotifyParent(const Window& control, int code);   // WM_COMMAND

// window_frame.cpp
void MakeWidgets(Window& window);
void DiscardWidgets(Window& window);
void DeleteDiscardedWidgets();
HWND WindowOfWidget(const QObject* widget);  // null for the toolkit's own windows
Qt::WindowFlags FlagsOf(const Window& window);

// placement.cpp
void LayOutClient(Window& window);  // after a change of its size, its menu or its bars
void AdoptToolkitPlace(Window& window);
void FollowMinimising(const Window& owner);
bool HasParted(HWND window);       // from its owner, or that from its own
void ReturnToOwners(HWND active);  // of ours: the user has turned to the program, unless that has parted, too
QRect WithinScreen(QRect place);
QPoint ClientOrigin(const Window& window);  // on the screen
void RaiseInOrder(const Window& window);
RECT WorkAreaAround(QPoint point);  // of the screen that holds the point

// window_manager.cpp. None of them gives the window the keyboard.
void Raise(QWidget& widget);
void MoveToCurrentWorkspace(const QWidget& widget);
void KeepOutOfTaskbar(const QWidget& widget);

// queue.cpp. Input waits in the queue with the place of the pointer; the window and lParam are settled when it is
// taken.
constexpr UINT kToolkitMoved = 0x10000, kToolkitActivated = 0x10001;  // messages of the layer to itself
// MSG::input holds this bit, the MK_ bits in its second byte and the typed character in its first.
constexpr u32 kFromUser = 0x10000;
void QueueInput(HWND window, UINT message, WPARAM wParam, u32 input, QPoint screenPoint);
inline bool gIsUsersAct = false;  // what happens now follows at once from a key or a click
void ForgetInQueue(HWND window);
void ForgetKeysAndButtons();  // that wait for the active window
void SchedulePaint(Window& window);
// Sends the message once, after the delay; setting it again starts the delay anew.
void SendLater(HWND window, UINT message, UINT milliseconds, LPARAM lParam = 0);
void CancelLater(HWND window, UINT message);
void RunToolkit(QEventLoop::ProcessEventsFlags flags);
// Hands an event to a widget of the toolkit, past the filter that would queue it.
void Forward(QWidget* widget, QEvent& event);

// Held while the toolkit runs a loop of its own for a dialog or a menu: messages go on being handed out, and no widget
// is deleted. `shown` is closed when its owner or the program ends.
class ForeignLoop {
public:
    ForeignLoop(QWidget& shown, HWND owner);
    ~ForeignLoop();

private:
    void AwaitBeat();

    QWidget& shown_;
    HWND owner_;
    QObject beats_;  // ends those that wait
};

// input.cpp
void WatchInput();
bool IsForwarding();
void SettleInput(MSG& message, bool taken);
void BeforeMouseMessage(const MSG& message);
std::unique_ptr<QKeyEvent> MakeKeyEvent(QEvent::Type type, UINT key, WPARAM keys, const QString& text = {});
WPARAM HeldKeys();

// focus.cpp
bool HasKeyboard();  // else the user is in another program, which must not lose it to us; at the start he waits for us
void Activate(HWND window, bool tellToolkit);
void ActivateByUser(HWND window, DWORD time, bool byClick, bool wasAway = false);  // else by the window manager
bool HearsKeys();
void GiveUpFocus(const Window& window);  // it is being hidden, disabled or destroyed

// cursor.cpp
void PointAt(HWND window);
QIcon IconOf(HICON icon);

// paint.cpp
void ResizeSurface(Window& window);
void SendPaint(Window& window);
bool EraseBackground(Window& window, HDC dc);
QColor BackgroundOf(const Window& window);
QRegion TakeInvalid(Window& window);
void PaintFamily(HWND window);
QImage Photograph(Window& window);

// dialog.cpp
LRESULT DialogWindowProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// dialog_items.cpp
void NoteTyping(const MSG& key);  // that goes down

}  // namespace platform
