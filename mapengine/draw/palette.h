// The program's 256 colours: 16 fixed ones, a 6 x 6 x 6 cube and a ramp of greys. Files and packets name colours by
// index.
#pragma once

#include "platform/draw.h"

constexpr int kPaletteCubeStart = 16;
constexpr int kPaletteGreyStart = 232;

COLORREF PaletteColor(int index);  // of the index's low byte

// The nearest entry of the cube.
constexpr int NearestPaletteIndex(COLORREF color) {
    const auto level = [](int value) { return (value + 25) / 51; };
    return kPaletteCubeStart + 36 * level(GetRValue(color)) + 6 * level(GetGValue(color)) + level(GetBValue(color));
}

// The normal colours, as at the start, or their complements within each group.
void ResetPalette();
void InvertPalette();

// Copies a rectangle to the same place of another context; nothing when either is null or they are the same.
void BlitRect(HDC source, HDC target, const RECT& rect);
