// The program's 256 colours.
#include "mapengine/draw/palette.h"

namespace {

constexpr int kBlackEntry = 255;

bool gInverted = false;

// The complement of an entry is the one as far from the other end of its group.
int Complement(int index) {
    if (index < kPaletteCubeStart) return index ^ 7;
    if (index < kPaletteGreyStart) return kPaletteCubeStart + kPaletteGreyStart - 1 - index;
    return index == kBlackEntry ? index : kPaletteGreyStart + kBlackEntry - 1 - index;
}

}  // namespace

COLORREF PaletteColor(int index) {
    index &= 255;
    if (gInverted) index = Complement(index);
    if (index < kPaletteCubeStart) {
        const int off = index < 8 ? 0 : 127, on = index < 8 ? 200 : 255;
        return RGB(index & 4 ? on : off, index & 2 ? on : off, index & 1 ? on : off);
    }
    if (index < kPaletteGreyStart) {
        const int cube = index - kPaletteCubeStart;
        return RGB(cube / 36 * 51, cube / 6 % 6 * 51, cube % 6 * 51);
    }
    return index == kBlackEntry ? 0 : (index - kPaletteGreyStart) * RGB(11, 11, 11);
}

void ResetPalette() {
    gInverted = false;
}

void InvertPalette() {
    gInverted = true;
}

void BlitRect(HDC source, HDC target, const RECT& rect) {
    if (source == target) return;
    BitBlt(target, rect.left, rect.top, RectWidth(rect), RectHeight(rect), source, rect.left, rect.top, SRCCOPY);
}
