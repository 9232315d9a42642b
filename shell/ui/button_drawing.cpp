// The look of the owner-drawn buttons, and small ways to put a picture on a device context.
#include "shell/ui/button_drawing.h"

#include <algorithm>

#include "base/text.h"
#include "platform/draw.h"
#include "platform/resource.h"
#include "platform/window.h"

namespace {

struct ButtonColors {
    COLORREF fill, border, text;
};

constexpr COLORREF kLine = RGB(0xC5, 0xCB, 0xD3);
constexpr ButtonColors kResting{RGB(0xFF, 0xFF, 0xFF), kLine, RGB(0x1F, 0x29, 0x37)};
constexpr ButtonColors kUnderPointer{RGB(0xE8, 0xED, 0xF5), RGB(0x94, 0xA3, 0xB8), kResting.text};
constexpr ButtonColors kPressed{RGB(0xDB, 0xEA, 0xFE), RGB(0x25, 0x63, 0xEB), RGB(0x1E, 0x40, 0xAF)};
constexpr ButtonColors kDisabled{RGB(0xF3, 0xF4, 0xF6), RGB(0xDD, 0xE1, 0xE6), RGB(0x9C, 0xA3, 0xAF)};

constexpr int kCornerSize = 8;
constexpr int kPictureSize = 24;
constexpr int kPadding = 3;

void DrawFace(HDC dc, const RECT& rect, const ButtonColors& colors) {
    ScopedObject pen(dc, CreatePen(PS_SOLID, 1, colors.border));
    ScopedObject brush(dc, CreateSolidBrush(colors.fill));
    SetSmoothing(dc, true);
    RoundRect(dc, rect.left, rect.top, rect.right, rect.bottom, kCornerSize, kCornerSize);
}

// Draws the bitmap in the middle and deletes it.
void DrawCentred(HDC dc, const RECT& rect, HBITMAP bitmap, COLORREF monochromeColor) {
    BITMAP shape;
    if (!GetObject(bitmap, sizeof shape, &shape)) return;
    const int x = rect.left + (RectWidth(rect) - shape.bmWidth) / 2;
    const int y = rect.top + (RectHeight(rect) - shape.bmHeight) / 2;
    if (shape.bmBitsPixel == 1)
        DrawMask(dc, x, y, bitmap, monochromeColor);
    else
        DrawBitmap(dc, x, y, bitmap);
    DeleteObject(bitmap);
}

// Centred, on several lines and in smaller letters where the button is too narrow.
void DrawCaption(HDC dc, RECT rect, const std::string& caption, COLORREF color) {
    constexpr int kLargestLetters = 12, kSmallestLetters = 9;
    const UINT format = DT_CENTER | DT_WORDBREAK | (HasHebrewLetter(caption) ? DT_RTLREADING : DT_LEFT);
    SetTextColor(dc, color);
    SetBkMode(dc, TRANSPARENT);
    for (int letters = kLargestLetters;; --letters) {
        ScopedObject font(dc, CreateFont(-letters));
        RECT needed = rect;
        DrawText(dc, caption, -1, &needed, format | DT_CALCRECT);
        const int spare = RectHeight(rect) - RectHeight(needed);
        if (letters > kSmallestLetters && (spare < 0 || RectWidth(needed) > RectWidth(rect))) continue;
        rect.top += std::max(spare, 0) / 2;
        DrawText(dc, caption, -1, &rect, format);
        return;
    }
}

}  // namespace

void DrawShadedButton(const DRAWITEMSTRUCT& item, const std::string& caption) {
    std::string name = GetWindowText(item.hwndItem);
    const bool marked = name.ends_with('*');
    if (marked) name.pop_back();
    const bool pressed = marked || item.itemState & ODS_SELECTED;
    const bool disabled = item.itemState & ODS_DISABLED;
    const bool pointedAt = item.itemState & (ODS_HOTLIGHT | ODS_FOCUS);
    ButtonColors colors = pressed ? kPressed : disabled ? kDisabled : pointedAt ? kUnderPointer : kResting;
    if (disabled) colors = {colors.fill, kDisabled.border, kDisabled.text};

    ScopedDCState state(item.hDC);
    FillSolidRect(item.hDC, item.rcItem, GetSysColor(COLOR_BTNFACE));
    RECT face = item.rcItem;
    InflateRect(&face, -1, -1);
    if (!HasPicture(name)) {
        DrawFace(item.hDC, face, colors);
        InflateRect(&face, -kPadding, 0);
        return DrawCaption(item.hDC, face, caption.empty() ? name : caption, colors.text);
    }
    // A picture needs no frame to be known for a button; rows of them stay calm without.
    if (pressed || (pointedAt && !disabled)) DrawFace(item.hDC, face, colors);
    const int size = std::min({kPictureSize, RectWidth(face) - kPadding, RectHeight(face) - kPadding});
    DrawCentred(item.hDC, face, LoadBitmap(name, size, size, disabled), colors.text);
}

void DrawBitmapButton(const std::string& picture, const DRAWITEMSTRUCT& item) {
    ScopedDCState state(item.hDC);
    DrawFace(item.hDC, item.rcItem, kResting);
    DrawCentred(item.hDC, item.rcItem, LoadBitmap(picture), RGB(0, 0, 0));
}

void BlitBitmap(HDC dc, HBITMAP bitmap, int x, int y, int width, int height) {
    ScopedDCState state(dc);
    IntersectClipRect(dc, x, y, x + width, y + height);
    DrawBitmap(dc, x, y, bitmap);
}

void BlitMonoBitmapTransparent(HDC dc, HBITMAP bitmap, int x, int y, int width, int height, COLORREF colour) {
    ScopedDCState state(dc);
    IntersectClipRect(dc, x, y, x + width, y + height);
    DrawMask(dc, x, y, bitmap, colour);
}

void DrawIconFileCentred(const std::string& path, HDC dc, int x, int y) {
    DrawCentred(dc, {x, y, x, y}, LoadBitmapFile(path), RGB(0, 0, 0));
}

void DrawBitmapSymbol(const DRAWITEMSTRUCT& item, std::string_view picture) {
    const HDC dc = item.hDC;
    RECT face = item.rcItem;
    const ScopedDCState state(dc);
    IntersectClipRect(dc, face.left, face.top, face.right, face.bottom);
    FillSolidRect(dc, face, GetSysColor(COLOR_WINDOW));

    const HBITMAP bitmap = LoadBitmap(picture);
    const SIZE size = GetBitmapSize(bitmap);
    const HBITMAP shown = item.itemState & ODS_DISABLED ? LoadBitmap(picture, size.cx, size.cy, true) : bitmap;
    DrawBitmap(dc, face.left + (RectWidth(face) - size.cx) / 2, face.top + (RectHeight(face) - size.cy) / 2, shown);
    DeleteObject(shown);
    DeleteObject(bitmap);

    FrameRect(dc, &face, GetSysColorBrush(item.itemState & ODS_FOCUS ? COLOR_HIGHLIGHT : COLOR_WINDOWFRAME));
    InflateRect(&face, -1, -1);
    if (item.itemState & ODS_SELECTED) InvertRect(dc, &face);
}
