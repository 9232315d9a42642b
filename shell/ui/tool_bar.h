// The tool bar below the map, and the map's scale.
#pragma once

#include <functional>
#include <string>

#include "platform/types.h"

inline constexpr double kMetresPerScaleMile = 1600;
inline constexpr double kDefaultMapScale = 4827.0;
inline double gMapScale = kDefaultMapScale;  // the width of the main map in metres

// A child of the main window. It arranges its own controls for whatever width it is given.
inline HWND gToolBarWindow{};
void CreateToolBar();
void ArrangeToolBar();

enum ToolButton : int {
    kToolZoomIn = 105,
    kToolMeasure = 158,
    kToolZoomOut = 110,
    kToolZoomArea = 160,
    kToolZoomToSigns = 364,
    kToolCentreMap = 161,
    kToolReferenceMap = 162,
    kToolStreetNames = 163,
    kToolStreetSigns = 164,
    kToolPlaceTags = 165,
    kToolRaster = 176,
    kToolOverlays = 286,
    kToolAddSign = 166,
    kToolRemoveSign = 167,
    kToolAddIcon = 288,
    kToolRemoveIcon = 289,
    kToolAddText = 290,
    kToolRemoveText = 291,
    kToolAddShape = 295,
    kToolRemoveShape = 296,
    kToolFindTrack = 1143,

    // Filled by the subsystems.
    kToolPinFollow = 287,
    kToolTrackInfo = 177,
    kToolListScrollBar = 178,
    kToolStretchList = 180,
    kToolLocations = 1116,
    kToolAreas = 1117,
    kToolTrailers = 1715,
    kToolReports = 1121,
    kToolClientTree = 411,
    kToolZpuConfig = 410,
    kToolPirandel = 413,
    kToolFileToServer = 414,
    kToolVimbrel = 415,
    kToolVimbrel2 = 2269,
    kToolUkor = 416,
    kToolFetchHistory = 417,
    kToolWiFiConfig = 418,
    kToolFileDownload = 419,
};

// Gives a button its work, at any time. A button without work is not offered.
void SetToolButton(int button, std::function<void()> run);
void PressToolButton(int button, bool pressed);
void EnableToolButton(int button, bool enabled);

// Fits the scale list, the scale bar and the readout to a map width. Returns the nearest width that is allowed.
double UpdateScaleReadout(double scale, HWND toolBar);

// Makes the width the main map's, around the marked point, and repaints.
void SetMapScale(double scale);

// Both of the above.
void ZoomMapTo(double scale);

// Fills the scale list in the distance unit.
void FillScaleList();

// The metres of a text like "1/4 Miles".
double ParseScaleText(const std::string& text);

inline HWND gTrackControlsWindow = nullptr;
