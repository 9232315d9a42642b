// Owner-drawn buttons, and small ways to put a picture on a device context.
#pragma once

#include <string>
#include <string_view>

#include "platform/controls.h"

// The answer to WM_DRAWITEM for a button. Its text names a picture; where there is none of that name, the caption
// is shown, or without one the text itself.
void DrawShadedButton(const DRAWITEMSTRUCT& item, const std::string& caption = {});

// A picture in the middle of a white field.
void DrawBitmapButton(const std::string& picture, const DRAWITEMSTRUCT& item);

// A picture in a frame, inverted while the button is pressed.
void DrawBitmapSymbol(const DRAWITEMSTRUCT& item, std::string_view picture);

void BlitBitmap(HDC dc, HBITMAP bitmap, int x, int y, int width, int height);

// Paints the black pixels of a monochrome bitmap in the colour and leaves the rest alone.
void BlitMonoBitmapTransparent(HDC dc, HBITMAP bitmap, int x, int y, int width, int height, COLORREF colour);

// Nothing is drawn when the file does not load.
void DrawIconFileCentred(const std::string& path, HDC dc, int x, int y);
