// The numbers of window messages and keys, and the records that messages point to.
#pragma once

#include "platform/types.h"

// Life and state of a window.
constexpr UINT WM_NULL = 0x00, WM_CREATE = 0x01, WM_DESTROY = 0x02, WM_MOVE = 0x03, WM_SIZE = 0x05, WM_ACTIVATE = 0x06,
               WM_SETFOCUS = 0x07, WM_KILLFOCUS = 0x08, WM_ENABLE = 0x0A, WM_SETREDRAW = 0x0B, WM_SETTEXT = 0x0C,
               WM_PAINT = 0x0F, WM_CLOSE = 0x10, WM_QUERYENDSESSION = 0x11, WM_QUIT = 0x12, WM_ERASEBKGND = 0x14,
               WM_SHOWWINDOW = 0x18, WM_CANCELMODE = 0x1F, WM_SETCURSOR = 0x20, WM_GETMINMAXINFO = 0x24,
               WM_SETFONT = 0x30, WM_NCDESTROY = 0x82, WM_TIMER = 0x113, WM_EXITSIZEMOVE = 0x232, WM_USER = 0x400;

// Dialogs, controls and menus.
constexpr UINT WM_DRAWITEM = 0x2B, WM_MEASUREITEM = 0x2C, WM_NOTIFY = 0x4E, WM_GETDLGCODE = 0x87, WM_INITDIALOG = 0x110,
               WM_COMMAND = 0x111, WM_HSCROLL = 0x114, WM_VSCROLL = 0x115, WM_INITMENUPOPUP = 0x117,
               WM_PARENTNOTIFY = 0x210;

// Keyboard.
constexpr UINT WM_KEYFIRST = 0x100, WM_KEYDOWN = 0x100, WM_KEYUP = 0x101, WM_CHAR = 0x102, WM_SYSKEYDOWN = 0x104,
               WM_KEYLAST = 0x108;

// Mouse. WM_MOUSEWHEEL goes to the window under the pointer, with screen coordinates. Every window gets WM_MOUSELEAVE;
// WM_MOUSEHOVER comes when the pointer has rested for 400 ms.
constexpr UINT WM_MOUSEFIRST = 0x200, WM_MOUSEMOVE = 0x200, WM_LBUTTONDOWN = 0x201, WM_LBUTTONUP = 0x202,
               WM_LBUTTONDBLCLK = 0x203, WM_RBUTTONDOWN = 0x204, WM_RBUTTONUP = 0x205, WM_RBUTTONDBLCLK = 0x206,
               WM_MBUTTONDOWN = 0x207, WM_MBUTTONUP = 0x208, WM_MBUTTONDBLCLK = 0x209, WM_MOUSEWHEEL = 0x20A,
               WM_MOUSELAST = 0x20A, WM_MOUSEHOVER = 0x2A1, WM_MOUSELEAVE = 0x2A3;

constexpr WPARAM MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 0x10;

constexpr int WHEEL_DELTA = 120;
constexpr int GET_WHEEL_DELTA_WPARAM(WPARAM value) {
    return static_cast<i16>(value >> 16);
}

// Parameters of WM_SIZE and WM_ACTIVATE.
constexpr WPARAM SIZE_RESTORED = 0, SIZE_MAXIMIZED = 2, WA_INACTIVE = 0, WA_ACTIVE = 1;

// Answers to WM_GETDLGCODE: the keys that a control wants for itself.
constexpr LRESULT DLGC_WANTARROWS = 1, DLGC_WANTTAB = 2, DLGC_WANTALLKEYS = 4, DLGC_WANTCHARS = 0x80;

// Keys. Letters and digits are their capital ASCII codes.
constexpr UINT VK_LBUTTON = 1, VK_RBUTTON = 2, VK_BACK = 8, VK_TAB = 9, VK_RETURN = 0x0D, VK_SHIFT = 0x10,
               VK_CONTROL = 0x11, VK_MENU = 0x12, VK_ESCAPE = 0x1B, VK_SPACE = 0x20, VK_PRIOR = 0x21, VK_NEXT = 0x22,
               VK_END = 0x23, VK_HOME = 0x24, VK_LEFT = 0x25, VK_UP = 0x26, VK_RIGHT = 0x27, VK_DOWN = 0x28,
               VK_INSERT = 0x2D, VK_DELETE = 0x2E, VK_ADD = 0x6B, VK_SUBTRACT = 0x6D, VK_F1 = 0x70, VK_F2 = 0x71,
               VK_F3 = 0x72, VK_F4 = 0x73, VK_F5 = 0x74, VK_F6 = 0x75, VK_F7 = 0x76, VK_F8 = 0x77, VK_F9 = 0x78,
               VK_F10 = 0x79, VK_F11 = 0x7a, VK_F12 = 0x7b;

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;
    POINT pt;
    u32 input;  // the layer's own: the toolkit event that this message stands for
};

// WM_CREATE
struct CREATESTRUCT {
    void* lpCreateParams;
    HWND hwndParent;
    int x, y, cx, cy;
    DWORD style;
};

// WM_GETMINMAXINFO
struct MINMAXINFO {
    POINT ptMinTrackSize, ptMaxTrackSize;
};
