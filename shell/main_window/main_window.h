// The main window: its view of the map, the marked point, and the messages that the subsystems send it.
#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <string>

#include "base/geo/projection.h"
#include "platform/messages.h"

inline constexpr char kMainWindowClass[] = "MapWClass";
inline constexpr int kStatusLineHeight = 22;

inline HWND gMainWindow{};
inline HWND gStatusLine{};  // the read-only line at the bottom that says where the marked point is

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

// Whether the position is drawn at most `reach` pixels from that one, across and down.
inline bool IsDrawnNear(int32_t lat, int32_t lon, POINT pixel, int reach) {
    const POINT drawn = MapPixelOf(lat, lon);
    return std::abs(int64_t{drawn.x} - pixel.x) <= reach && std::abs(int64_t{drawn.y} - pixel.y) <= reach;
}

inline constexpr int32_t kDefaultCentreLat = 14712998;
inline constexpr int32_t kDefaultCentreLon = 102975172;
// The marked point, on which the map commands act, and its pixel. This is the operator's cross, NOT the centre of the
// map, which is the middle of gMainView.
inline int32_t gMapCentreLat = kDefaultCentreLat;
inline int32_t gMapCentreLon = kDefaultCentreLon;
inline int32_t gMarkedPointX = 0;
inline int32_t gMarkedPointY = 0;
inline bool gRightButtonClick = false;  // the last click on the map was made with the right button
inline POINT gClickedPixel{};           // of the last press on the map
inline POINT gHoverPoint{};             // the pixel of the map on which the pointer last rested

// Bits of gMapRedrawFlags: what the next paint draws anew, the streets or the objects on them.
inline constexpr uint8_t kBaseMapChanged = 1, kObjectsChanged = 2;
inline uint8_t gMapRedrawFlags = kBaseMapChanged | kObjectsChanged;

inline constexpr COLORREF kMapBackground = RGB(0xD5, 0xD1, 0xC5);
inline std::string gMapFontFace = "Arial";

// The bands along the map's edges in which a click pans.
inline constexpr int kEdgeBand = 15, kEdgeCorner = 100;  // their depth, and the length of their corner pieces
enum EdgeZone { kNoEdge, kNorth, kSouth, kEast, kWest, kNorthEast, kNorthWest, kSouthEast, kSouthWest };
inline std::array<HCURSOR, 9> gEdgePanCursors{};  // by EdgeZone; the arrow for kNoEdge

inline constexpr UINT kMsgIncomingText = WM_USER + 101;       // see PostIncomingMessage
inline constexpr UINT kMsgDisableAutoAnswer = WM_USER + 109;  // wParam: port
inline constexpr UINT kMsgToolResult = WM_USER + 113;         // wParam: shape letter; lParam: its points
inline constexpr UINT kMsgExitRequest = WM_USER + 116;
inline constexpr UINT kMsgSocketEvent = WM_USER + 118;  // gateway and unit sockets; wParam: socket; lParam: event
inline constexpr UINT kMsgDbClientData = WM_USER + 119;
inline constexpr UINT kMsgDbClientAccept = WM_USER + 120;
inline constexpr UINT kMsgUnitNotice = WM_USER + 121;  // wParam: track; lParam: text of three fields
inline constexpr UINT kMsgOpenLocalSocket = WM_USER + 125;
inline constexpr UINT kMsgHistoryInRect = WM_USER + 129;  // lParam: two corners
inline constexpr UINT kMsgExitNow = WM_USER + 133;
inline constexpr UINT kMsgQuit = WM_USER + 134;  // see QuitApplication
inline constexpr UINT kMsgLogReport = 15001;
inline constexpr UINT kMsgStopParkReport = 15002;

// Makes a subsystem the receiver of one of these messages. It is called with the data folder as the current folder.
void SetMessageHandler(UINT message, std::function<void(WPARAM, LPARAM)> handler);
// False when nobody receives it.
bool CallMessageHandler(UINT message, WPARAM wParam, LPARAM lParam);

// Timers and sockets open their files by plain names, wherever the operator's work has left the current folder.
class InDataFolder {
public:
    InDataFolder();
    ~InDataFolder();

private:
    const std::string before_;
};

// The main window's own timers have negative ids. Those from 0 are the numbers of the tracks that are replayed.
inline constexpr int kTickTimer = -1;  // 50 ms
inline constexpr int kAlarmUserTimer = -2;
inline constexpr int kSecondTimer = -3;

// Asks for a repaint of the vehicles and the other things that move, of all that lies over the streets, or of the
// streets too.
void RedrawTracks();
void RedrawMap();
void RedrawBaseMap();

// Tells the database clients and destroys the main window, without a question.
void QuitApplication();
