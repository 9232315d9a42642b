// What a caller says when it has the streets of a map drawn, of either generation.
#pragma once

#include "base/geo/projection.h"
#include "platform/types.h"

struct StreetDrawing {
    HDC dc{};
    HWND window{};  // only tells the collected labels of one window from another's; none for off-screen drawing
    MapView view{};
    int width = 0;  // of the window, pixels
    int height = 0;
    RECT update{};       // the pixels to draw
    int labelLevel = 0;  // 0: route shields only; 1: all labels; 2: version 2 labels only its wider lines
    bool names = false;  // collect this map's labels anew
    bool wide = false;   // streets as bands with casings instead of lines
};
