// Windows, their procedures, the message queue, timers, focus, cursors and painting.
//
// The frame belongs to the window manager: a window's rectangle is its menu bar and its client area, nothing else.
#pragma once

#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/messages.h"
#include "platform/types.h"

// Starts the toolkit; once, before any other call of the layer that shows or draws something.
void InitPlatform();

// Classes and life

using WNDPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);

constexpr UINT CS_DBLCLKS = 8;

struct WNDCLASS {
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    HICON hIcon = nullptr;
    HCURSOR hCursor = nullptr;
    HBRUSH hbrBackground = nullptr;  // null: nothing is erased
    const char* lpszMenuName = nullptr;
    const char* lpszClassName = nullptr;
};

bool RegisterClass(const WNDCLASS* windowClass);
bool UnregisterClass(TextArg className);

// Children are always clipped out of their parent and of the siblings below them.
constexpr DWORD WS_POPUP = 0x80000000, WS_CHILD = 0x40000000, WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000,
                WS_CLIPSIBLINGS = 0x04000000, WS_CLIPCHILDREN = 0x02000000, WS_CAPTION = 0x00C00000,
                WS_BORDER = 0x00800000, WS_DLGFRAME = 0x00400000, WS_VSCROLL = 0x00200000, WS_HSCROLL = 0x00100000,
                WS_SYSMENU = 0x00080000, WS_THICKFRAME = 0x00040000, WS_GROUP = 0x00020000, WS_TABSTOP = 0x00010000,
                WS_MINIMIZEBOX = 0x00020000, WS_MAXIMIZEBOX = 0x00010000, WS_OVERLAPPEDWINDOW = 0x00CF0000;

// WS_EX_NOACTIVATE: never takes the focus. WS_EX_RTLREADING: the text of a control runs from the right.
constexpr DWORD WS_EX_TOPMOST = 8, WS_EX_TOOLWINDOW = 0x80, WS_EX_RTLREADING = 0x2000, WS_EX_NOACTIVATE = 0x08000000;

constexpr int CW_USEDEFAULT = INT32_MIN;

// `parent` is the owner of a window without WS_CHILD. `menuOrId` is the id of a child, the menu of any other window.
// The classes of the standard controls are named in controls.h. WM_CREATE runs inside; -1 from it fails the call.
HWND CreateWindowEx(DWORD exStyle, TextArg className, TextArg title, DWORD style, int x, int y, int width, int height,
                    HWND parent, MessageArg menuOrId = 0, void* param = nullptr);
HWND CreateWindow(TextArg className, TextArg title, DWORD style, int x, int y, int width, int height, HWND parent,
                  MessageArg menuOrId = 0, void* param = nullptr);

// Also destroys the owned windows and the children. Allowed inside the window's own procedure.
bool DestroyWindow(HWND window);
bool IsWindow(HWND window);

// Messages

LRESULT SendMessage(HWND window, UINT message, MessageArg wParam = 0, MessageArg lParam = 0);
// False when the window does not exist: whoever posts a pointer then still owns it.
bool PostMessage(HWND window, UINT message, MessageArg wParam = 0, MessageArg lParam = 0);
void PostQuitMessage(int exitCode);

// The order is: posted messages, input, the end of the program, WM_PAINT, WM_TIMER. A window as filter includes its
// children; `first` and `last` both 0 take every message.
bool GetMessage(MSG* message, HWND window = nullptr, UINT first = 0, UINT last = 0);
constexpr UINT PM_NOREMOVE = 0, PM_REMOVE = 1;
bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT flags);
bool TranslateMessage(const MSG* message);
LRESULT DispatchMessage(const MSG* message);
// Sleeps until there is a message, at most so long.
void WaitMessage(DWORD milliseconds);

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// Ids may be zero or negative; WM_TIMER carries them sign-extended. Setting an existing timer starts it anew.
bool SetTimer(HWND window, int id, UINT milliseconds);
bool KillTimer(HWND window, int id);

// Properties

// DWL_USER and DWL_MSGRESULT belong to dialogs. The values are as wide as a pointer.
constexpr int GWL_WNDPROC = -4, GWL_ID = -12, GWL_STYLE = -16, GWL_EXSTYLE = -20, GWL_USERDATA = -21, DWL_MSGRESULT = 0,
              DWL_USER = 8;

LPARAM GetWindowLong(HWND window, int index);
LPARAM SetWindowLong(HWND window, int index, MessageArg value);  // returns the old value

// GWL_WNDPROC without the casts.
WNDPROC GetWindowProc(HWND window);
WNDPROC SetWindowProc(HWND window, WNDPROC procedure);  // returns the old one

bool SetProp(HWND window, TextArg name, MessageArg value);
LPARAM GetProp(HWND window, TextArg name);

bool SetWindowText(HWND window, TextArg text);  // sends WM_SETTEXT
std::string GetWindowText(HWND window);
std::string GetClassName(HWND window);

// Family and z-order

constexpr UINT GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_OWNER = 4, GW_CHILD = 5;

HWND GetWindow(HWND window, UINT relation);
HWND GetParent(HWND window);  // the parent of a child, else the owner
bool IsChild(HWND parent, HWND window);
std::vector<HWND> ChildWindows(HWND parent);  // all descendants, each before its own children
std::vector<HWND> TopLevelWindows();          // from the top down
HWND WindowFromPoint(POINT screenPoint);

// Place and state

constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMAXIMIZED = 3, SW_MAXIMIZE = 3, SW_SHOWNOACTIVATE = 4, SW_SHOW = 5,
              SW_MINIMIZE = 6, SW_SHOWNA = 8, SW_RESTORE = 9;

bool ShowWindow(HWND window, int command);  // returns whether it was shown before
bool IsWindowVisible(HWND window);
bool IsIconic(HWND window);
bool IsZoomed(HWND window);
bool EnableWindow(HWND window, bool enable);  // returns whether it was disabled before
bool IsWindowEnabled(HWND window);

constexpr UINT SWP_NOSIZE = 1, SWP_NOMOVE = 2, SWP_NOZORDER = 4, SWP_NOACTIVATE = 0x10, SWP_SHOWWINDOW = 0x40;

inline const HWND HWND_TOP = nullptr, HWND_BOTTOM = HandleFrom<HWND>(1), HWND_TOPMOST = HandleFrom<HWND>(-1),
                  HWND_NOTOPMOST = HandleFrom<HWND>(-2);
// A combo box takes the height as that of the box with its list dropped down; its own height is fixed.
bool SetWindowPos(HWND window, HWND insertAfter, int x, int y, int width, int height, UINT flags);
bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint = true);
bool BringWindowToTop(HWND window);

bool GetWindowRect(HWND window, RECT* rect);  // on the screen
bool GetClientRect(HWND window, RECT* rect);
bool ClientToScreen(HWND window, POINT* point);
bool ScreenToClient(HWND window, POINT* point);

RECT GetWorkArea();  // the main screen without its panels
bool IsRectOnAnyScreen(const RECT& rect);

// Focus, keyboard and mouse

HWND SetFocus(HWND window);
HWND GetFocus();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();
HWND GetForegroundWindow();  // the active one, or null while the user is in another program
bool SetForegroundWindow(HWND window);
void FlashWindow(HWND window);
// Where the keyboard was before the last click, which may have moved it to another window. Where it is now, when the
// former window has gone or is an alarm.
HWND GetFocusBeforeClick();

HWND SetCapture(HWND window);
HWND GetCapture();
void ReleaseCapture();

// Negative while the key or mouse button is down, as of the message last taken from the queue.
int GetKeyState(UINT key);
bool GetCursorPos(POINT* point);
bool SetCursorPos(int x, int y);

constexpr const char *IDC_ARROW = "#arrow", *IDC_WAIT = "#wait", *IDC_CROSS = "#cross", *IDC_SIZEWE = "#across";

// One of the names above or of a picture. Cursors and icons are loaded once and never destroyed. Null when missing.
HCURSOR LoadCursor(TextArg name);
HICON LoadIcon(TextArg name);
HICON LoadIconFile(TextArg path);
// Holds until the mouse moves and WM_SETCURSOR reaches DefWindowProc, which sets the cursor of the class.
HCURSOR SetCursor(HCURSOR cursor);
HCURSOR GetCursor();

// Painting. Each window keeps its picture, and what is drawn on it at any time stays until it is drawn over.

struct PAINTSTRUCT {
    HDC hdc;
    bool fErase;
    RECT rcPaint;
};

HDC BeginPaint(HWND window, PAINTSTRUCT* paint);  // clipped to the invalid area
void EndPaint(HWND window, const PAINTSTRUCT* paint);
HDC GetDC(HWND window);  // null: a context for measuring texts and making bitmaps
void ReleaseDC(HWND window, HDC dc);

// A null rectangle is the whole client area; an inverted one is empty.
bool InvalidateRect(HWND window, const RECT* rect, bool erase);
// Sends WM_PAINT now when something is invalid and brings the window to the screen, also during long work.
bool UpdateWindow(HWND window);

// The window as the user sees it, with its menu bar and its children. The caller deletes the bitmap.
HBITMAP CaptureWindow(HWND window);
