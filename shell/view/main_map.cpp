// The repaints of the main map.
#include "shell/view/main_map.h"

#include "platform/window.h"
#include "shell/main_window/main_window.h"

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
