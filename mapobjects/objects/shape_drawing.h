// Draws circles, rectangles, polygons and lines over the map without hiding it.
// A shape is its letter and its points: 'C' circle and 'R' rectangle (two opposite corners), 'L' line (two ends),
// 'P' polygon, 'T' polyline. With another letter, or too few points, it is neither drawn nor hit.
#pragma once

#include <span>
#include <string>

#include "model/options.h"
#include "platform/controls.h"

inline int gShapeNamesShown = kOptionOn;

// The font of the labels, which the caller selects and deletes.
HFONT CreateShapeFont();

// The pattern's code chooses the fill, or the width of a line. The label shows as far as the options allow.
void DrawSymbol(HDC dc, const std::string& label, char kind, COLORREF colour, int pattern,
                std::span<const POINT> points);

// The caller deletes it. The null brush for a code without a picture.
HBRUSH CreateFillBrush(int pattern, COLORREF colour);

// The place of the code's picture in the library; 0 when it has none.
int GetPatternIndex(int pattern);

// A sample of a fill or a line, in an owner-drawn list or button.
void DrawPatternSample(const DRAWITEMSTRUCT& item, COLORREF colour, int pattern, bool isLine);

void ToggleShapeNames();
void ToggleCircleSymbols();
