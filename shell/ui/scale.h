// The tool bar's own side of the map scale: the list of widths, the bar and the readout.
#pragma once

#include "platform/controls.h"

// The bar is as wide as the map. Its text is "pixels, distance": so many of its pixels stand for that distance.
inline constexpr int kScaleBar = 109, kScaleList = 159, kWidthAcross = 112, kUnitAcross = 170;

LRESULT ScaleBarProc(HWND bar, UINT message, WPARAM wParam, LPARAM lParam);
void DrawScaleBar(const DRAWITEMSTRUCT& item);

// Makes the map as wide as the chosen entry of the list says.
void ApplyChosenScale();
