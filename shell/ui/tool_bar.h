// The tool bar below the map.
#pragma once

#include <functional>
#include <string>

#include "platform/types.h"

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

// A post-it that says what a control of the tool bar does. For the vehicle controls there is ShowControlHelp2.
void ShowControlHelp(HWND control);
std::string ToolButtonHelp(int id);  // its text; empty for none
