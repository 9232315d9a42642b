// Small drawing services of all map layers: breaking a drawing off, the label font, turned text, discs and arrowheads.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/draw.h"

inline uint8_t gMapCharSet = DEFAULT_CHARSET;

// Sets gMapCharSet by the system's language and makes the pens and brushes of areas without a legend. Once is enough.
bool CreateMapPens();
void DeleteMapPens();

struct AreaTools {
    HPEN pen{};
    HBRUSH brush{};
};
AreaTools FixedAreaTools(int type, int subtype);

// Long drawings call CheckMapAbort, which asks the hook; anything but 0 means stop. Null is no hook.
void SetMapYieldHook(int (*hook)());
int CheckMapAbort();

// The caller deletes it.
HFONT CreateLabelFont();

// For `lowestY`: the text begins at the point, unmoved.
constexpr int kTextAtPoint = 32767;

// Draws a text in the label font along an angle (radians, clockwise on the screen) with its middle at the point: on the
// line when `centred`, else above it. Its start slides along the line until it lies in the window, not below `lowestY`.
// Colours, background mode and halo are those of the context.
void DrawRotatedText(HDC dc, std::string_view text, int x, int y, double angle, int lowestY, bool centred);

// A disc of any size with the current brush and pen. Ellipse draws one of thousands of pixels from a few curves that
// miss the true rim by more than its width. `upright` is half the height, where that differs.
void FillCircleClipped(HDC dc, double radius, int centreX, int centreY, double upright = -1);

// A small disc with the current pen and brush.
void DrawDot(HDC dc, POINT centre, int radius);

// A dart from the point to its tip `size` pixels along the angle, with the current pen and brush.
void DrawArrowHead(HDC dc, int x, int y, double angle, int size);
