// The scale of the main map, and how the tool bar shows it: the list of widths, the bar and the readout.
#pragma once

#include <string>

#include "platform/controls.h"
#include "shell/view/main_map.h"

inline constexpr double kMetresPerScaleMile = 1600;
inline constexpr double kDefaultMapScale = 4827.0;
inline double gMapScale = kDefaultMapScale;  // the width of the main map in metres

// Fits the scale list, the scale bar and the readout to a map width. Returns the nearest width that is allowed.
double UpdateScaleReadout(double scale, HWND toolBar);

// Makes the width the main map's, and repaints.
void SetMapScale(double scale, GeoPoint middle = MarkedPoint());

// Both of the above, around the marked point.
void ZoomMapTo(double scale);

// Fills the scale list in the distance unit.
void FillScaleList();

// The bar is as wide as the map. Its text is "pixels, distance": so many of its pixels stand for that distance.
inline constexpr int kScaleBar = 109, kScaleList = 159, kWidthAcross = 112, kUnitAcross = 170;

LRESULT ScaleBarProc(HWND bar, UINT message, WPARAM wParam, LPARAM lParam);
void DrawScaleBar(const DRAWITEMSTRUCT& item);

// Makes the map as wide as the chosen entry of the list says.
void ApplyChosenScale();
