// Numbers, handles, points and rectangles that the whole platform layer shares.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using f32 = float;
using f64 = double;

using WORD = u16;
using DWORD = u32;
using UINT = u32;
using LONG = i32;
using BOOL = int;
using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;
using INT_PTR = std::intptr_t;
using COLORREF = u32;  // red in the low byte

constexpr BOOL FALSE = 0, TRUE = 1;

// Handles look like pointers but are small numbers from a table: they fit 32 bits, are never dereferenced, and one
// that names something destroyed is harmless.
using HWND = struct WindowHandle*;
using HMENU = struct MenuHandle*;
using HACCEL = struct AcceleratorHandle*;
using HCURSOR = struct CursorHandle*;
using HICON = struct IconHandle*;
using HDC = struct DcHandle*;
using HPEN = struct PenHandle*;
using HBRUSH = struct BrushHandle*;
using HFONT = struct FontHandle*;
using HBITMAP = struct BitmapHandle*;
using HGDIOBJ = void*;

inline u32 HandleNumber(const void* handle) {
    return static_cast<u32>(reinterpret_cast<std::uintptr_t>(handle));
}

template <class Handle>
Handle HandleFrom(std::uintptr_t number) {
    return reinterpret_cast<Handle>(number);
}

// A text parameter: code page 1255 bytes, given as a C text (null reads as empty) or as a string.
struct TextArg {
    TextArg(const char* text) : chars(text ? text : "") {}
    TextArg(const std::string& text) : chars(text.c_str()) {}
    const char* chars;
};

// A message parameter: a number, a handle, a pointer or a string, without a cast at the call.
struct MessageArg {
    template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> MessageArg(T number) : value(static_cast<LPARAM>(number)) {}
    MessageArg(const void* pointer) : value(reinterpret_cast<LPARAM>(pointer)) {}
    MessageArg(const std::string& text) : MessageArg(text.c_str()) {}
    LPARAM value;
};

constexpr WORD LOWORD(WPARAM value) {
    return static_cast<WORD>(value);
}
constexpr WORD HIWORD(WPARAM value) {
    return static_cast<WORD>(value >> 16);
}
constexpr LPARAM MAKELPARAM(int low, int high) {
    return static_cast<WORD>(low) | static_cast<DWORD>(static_cast<WORD>(high)) << 16;
}
constexpr WPARAM MAKEWPARAM(int low, int high) {
    return MAKELPARAM(low, high);
}
constexpr int GET_X_LPARAM(LPARAM value) {
    return static_cast<i16>(value);
}
constexpr int GET_Y_LPARAM(LPARAM value) {
    return static_cast<i16>(value >> 16);
}

constexpr COLORREF RGB(int red, int green, int blue) {
    return (red & 255) | (green & 255) << 8 | (blue & 255) << 16;
}
constexpr int GetRValue(COLORREF color) {
    return color & 255;
}
constexpr int GetGValue(COLORREF color) {
    return color >> 8 & 255;
}
constexpr int GetBValue(COLORREF color) {
    return color >> 16 & 255;
}

struct POINT {
    LONG x, y;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    LONG cx, cy;
    bool operator==(const SIZE&) const = default;
};

// The right and bottom edges lie outside.
struct RECT {
    LONG left, top, right, bottom;
    bool operator==(const RECT&) const = default;
};

constexpr int RectWidth(const RECT& rect) {
    return rect.right - rect.left;
}
constexpr int RectHeight(const RECT& rect) {
    return rect.bottom - rect.top;
}
constexpr bool IsRectEmpty(const RECT* rect) {
    return rect->right <= rect->left || rect->bottom <= rect->top;
}
constexpr bool PtInRect(const RECT* rect, POINT point) {
    return point.x >= rect->left && point.x < rect->right && point.y >= rect->top && point.y < rect->bottom;
}
constexpr void OffsetRect(RECT* rect, int dx, int dy) {
    *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
}
constexpr void InflateRect(RECT* rect, int dx, int dy) {
    *rect = {rect->left - dx, rect->top - dy, rect->right + dx, rect->bottom + dy};
}

// Both return whether the result is not empty.
bool IntersectRect(RECT* result, const RECT* a, const RECT* b);
bool UnionRect(RECT* result, const RECT* a, const RECT* b);
