// Moving the main map, the cross at the marked point, and the picture that keeps the base map.
#pragma once

#include <array>
#include <cstdint>

#include "base/geo/projection.h"
#include "platform/types.h"

// Makes the position the middle of the map and repaints at once. A marked point that falls outside moves to the middle.
void RecentreMap(int32_t lat, int32_t lon);
void RecentreMapOnPixel(POINT pixel);
void RecentreOnMarkedPoint();

// The same for a step of half a view. That step leaves a cross from the middle on the very rim, where nobody sees it
// and from where the next zoom would pull the map back; so it counts as outside.
void PanMapTo(POINT pixel);

// Centres the reference map, when it is one that follows a track.
void RecentreReferenceMap(int32_t lat, int32_t lon);

// Has the main map and the reference map drawn anew.
void RedrawBothMaps();

// The operator marks a place by a click or by going there. The program does it for what arrives by itself and for what
// others ask: that changes nothing in open windows. A pan or a zoom may take the mark along. Only what the operator
// has marked himself is deleted without a question.
enum class MarkedBy { Operator, Pan, Program };
inline MarkedBy gMarkedBy = MarkedBy::Operator;

// Marks the position; the map moves only when it lies outside. Returns whether it moved.
bool ShowMapPoint(int32_t lat, int32_t lon, MarkedBy by = MarkedBy::Operator);

// Moves the mark and, for the operator, does what a click means at the moment: see MarkStep.
void SetMarkedPoint(int32_t lat, int32_t lon, MarkedBy by = MarkedBy::Operator);

// Marks the position and makes the map about so many metres wide around it.
void ZoomMapOn(GeoPoint centre, double width, MarkedBy by = MarkedBy::Operator);

// Marks for the program where a vehicle is, and puts it into the middle of the map.
void GoAlongTo(GeoPoint place);

// Has the status line say where the mark is, or say it anew: see PlaceStep.
void ShowMarkedPlace();

// Only store the marked point and its pixel; the map stays where it is.
void SetMapCentre(int32_t lat, int32_t lon, MarkedBy by = MarkedBy::Operator);
void ProjectMark();

void MarkViewCentre();

void DrawMarkCross(HDC dc);
void ShowMarkCross();
void HideMarkCross();

// The base map is kept in a picture of the view's size. BeginOffscreen gives a context that draws into it (null on
// failure), EndOffscreen gives that back and copies a part to the target, as BlitOffscreen does (false when there is no
// picture).
HDC BeginOffscreen(HDC window);
void EndOffscreen(HDC memory, HDC target, const RECT& part);
bool BlitOffscreen(HDC target, const RECT& part);
bool HasOffscreen();
void FreeOffscreen();

// The tool that zooms to a dragged rectangle.
inline bool gZoomToolSticky = false;        // it stays after a zoom, and a click zooms in
inline bool gZoomToolSelectsUnits = false;  // the units in the new view are selected for a message
void BeginZoomTool();
void SetZoomTool();
void EndZoomTool();
void NoticeZoomToolReplaced();  // frees its button and menu item when another tool has taken its place

// Adds a leg to the window that measures a path, when it is open.
void UpdatePathDistance(int32_t lat, int32_t lon);

// The bands along the map's edges in which a click pans.
inline constexpr int kEdgeBand = 15, kEdgeCorner = 100;  // their depth, and the length of their corner pieces
enum EdgeZone { kNoEdge, kNorth, kSouth, kEast, kWest, kNorthEast, kNorthWest, kSouthEast, kSouthWest };
inline std::array<HCURSOR, 9> gEdgePanCursors{};  // by EdgeZone; the arrow for kNoEdge

EdgeZone EdgeZoneAt(int x, int y);
