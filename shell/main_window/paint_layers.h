// The layers of the main map from bottom to top. A subsystem fills its own; a layer that nobody fills stays empty.
#pragma once

#include <functional>

#include "platform/types.h"

enum class Layer {
    // The base map, drawn off the screen and only when the view or the maps have changed.
    RasterMaps,
    Polygons,
    ShapefileAreas,
    Streets,
    ShapefileLines,
    Landmarks,
    PolygonNames,
    PluginBaseDrawings,

    // The objects, kept in a second picture that RedrawMap has drawn anew. PlaceTags, Shapes, Icons and StreetSigns are
    // skipped while their menu option is off.
    PlaceTags,
    Shapes,
    Icons,
    TextLabels,
    NamedPoints,
    MapNotes,
    Stops,
    PluginDrawings,
    AlertRegions,
    StreetSigns,

    // Drawn at every repaint.
    EdgeZones,
    MouseTool,
    RadiusCircles,
    PlannedRoute,
    EditedRoute,
    SelectedRoutes,
    TrackHistory,
    Tracks,
    LinkLoss,
    MarkCross,

    ReferenceMapTracks,  // drawn by the reference map, with its own view
    Count
};

// The function draws with gMainView; update is the part of the view that needs it.
void SetPaintLayer(Layer layer, std::function<void(HDC dc, const RECT& update)> draw);

bool HasPaintLayer(Layer layer);

// Draws one layer, whatever the menu says of it, and leaves the context as it was.
void DrawPaintLayer(Layer layer, HDC dc, const RECT& update);

// The objects, from PlaceTags to StreetSigns, are kept in a picture, unless a plug-in wants to be called at every
// paint.
inline bool (*gObjectsDrawnAtEveryPaint)() = [] { return false; };

// The tick count at which the present or last repaint began to draw what is not kept.
inline DWORD gOverlayPaintStart = 0;

// The answer to WM_PAINT.
void PaintMainWindow();

void FreeKeptObjects();

// The time that a vehicle has stood grows in its label without any report.
void RepaintEveryMinute();
