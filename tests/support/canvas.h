// A white picture to draw on and to look at.
#pragma once

#include <cstdlib>
#include <string>

#include "platform/draw.h"

class Canvas {
public:
    static constexpr COLORREF kWhite = RGB(255, 255, 255);

    Canvas(int w, int h)
        : width(w), height(h), dc(CreateCompatibleDC(nullptr)), bitmap(CreateCompatibleBitmap(dc, w, h)) {
        SelectObject(dc, bitmap);
        Clear();
    }
    Canvas(const Canvas&) = delete;
    ~Canvas() {
        DeleteDC(dc);
        DeleteObject(bitmap);
    }

    void Clear() { PatBlt(dc, 0, 0, width, height, WHITENESS); }
    COLORREF At(int x, int y) const { return GetPixel(dc, x, y); }

    int Count(COLORREF color) const {
        int count = 0;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) count += At(x, y) == color;
        return count;
    }
    bool IsBlank() const { return Count(kWhite) == width * height; }

    // The box around all that is not white.
    RECT Inked() const {
        RECT box{};
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const RECT pixel{x, y, x + 1, y + 1}, before = box;
                if (At(x, y) != kWhite) UnionRect(&box, &before, &pixel);
            }
        }
        return box;
    }

    // The rows with '/' between them: '.' for white, '#' for black, 'o' for any other colour.
    std::string Sketch() const {
        std::string rows;
        for (int y = 0; y < height; ++y) {
            if (y > 0) rows += '/';
            for (int x = 0; x < width; ++x) rows += At(x, y) == kWhite ? '.' : At(x, y) == 0 ? '#' : 'o';
        }
        return rows;
    }

    // Writes <name>.png into the folder that the environment variable KTZ_SHOTS names; nothing without it.
    void Screenshot(const std::string& name) const {
        if (const char* folder = std::getenv("KTZ_SHOTS")) SaveDCAsPng(dc, folder + ("/" + name) + ".png");
    }

    const int width, height;
    const HDC dc;
    const HBITMAP bitmap;
};
