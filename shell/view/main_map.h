// The main map: what it shows, the marked point, and having it drawn anew.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <string>

#include "base/geo/projection.h"
#include "platform/types.h"

// The map fills gViewWidth x gViewHeight pixels from the top left corner; the panels take the rest of the window.
inline MapView gMainView{};
inline int gViewWidth = 0;
inline int gViewHeight = 0;

// Between positions and the pixels of that map.
inline POINT MapPixelOf(int32_t lat, int32_t lon) {
    return GeoToScreen(gMainView, gViewWidth, gViewHeight, lat, lon);
}
inline GeoPoint MapPointAt(POINT pixel) {
    return ScreenToGeo(gMainView, gViewWidth, gViewHeight, pixel.x, pixel.y);
}

// So exact that centring the map on it leaves the map as it is.
GeoPoint MiddleOfMap();

// Whether the position is drawn at most `reach` pixels from that one, across and down.
inline bool IsDrawnNear(int32_t lat, int32_t lon, POINT pixel, int reach) {
    const POINT drawn = MapPixelOf(lat, lon);
    return std::abs(int64_t{drawn.x} - pixel.x) <= reach && std::abs(int64_t{drawn.y} - pixel.y) <= reach;
}

// The marked point and its pixel. The red cross stands there, the status line says where that is, and the commands of
// the map act on it. It is NOT the centre of the map, which is the middle of gMainView.
inline constexpr int32_t kDefaultCentreLat = 14712998;
inline constexpr int32_t kDefaultCentreLon = 102975172;
inline int32_t gMapCentreLat = kDefaultCentreLat;
inline int32_t gMapCentreLon = kDefaultCentreLon;
inline int32_t gMarkedPointX = 0;
inline int32_t gMarkedPointY = 0;

inline GeoPoint MarkedPoint() {
    return {gMapCentreLat, gMapCentreLon};
}
inline POINT MarkedPixel() {
    return {gMarkedPointX, gMarkedPointY};
}

inline bool gRightButtonClick = false;  // the last click on the map was made with the right button
inline POINT gClickedPixel{};           // of the last press on the map
inline POINT gHoverPoint{};             // the pixel of the map on which the pointer last rested

// Bits of gMapRedrawFlags: what the next paint draws anew, the streets or the objects on them.
inline constexpr uint8_t kBaseMapChanged = 1, kObjectsChanged = 2;
inline uint8_t gMapRedrawFlags = kBaseMapChanged | kObjectsChanged;

inline constexpr COLORREF kMapBackground = RGB(0xD5, 0xD1, 0xC5);
inline std::string gMapFontFace = "Arial";

// Asks for a repaint of the vehicles and the other things that move, of all that lies over the streets, or of the
// streets too.
void RedrawTracks();
void RedrawMap();
void RedrawBaseMap();
