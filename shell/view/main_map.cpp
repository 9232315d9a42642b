// The repaints of the main map.
#include "shell/view/main_map.h"

#include <cmath>

#include "platform/window.h"
#include "shell/main_window/main_window.h"

// The corner of a view is cut toward zero.
GeoPoint MiddleOfMap() {
    const auto [south, west, latUnits, lonUnits, fixed] = gMainView;
    const double up = gViewHeight * latUnits * 0.5, east = gViewWidth * lonUnits * 0.5;
    return {south + TruncateInt(south < 0 ? up : std::ceil(up)), WrapLongitude(west + int64_t(std::ceil(east)))};
}

void RedrawTracks() {
    InvalidateRect(gMainWindow, nullptr, false);
}

void RedrawMap() {
    gMapRedrawFlags |= kObjectsChanged;
    RedrawTracks();
}

void RedrawBaseMap() {
    gMapRedrawFlags |= kBaseMapChanged;
    RedrawMap();
}
