// Layers from ESRI shapefiles: named points, lines and hatched polygons.
#pragma once

#include <string>

#include "base/geo/projection.h"
#include "platform/types.h"

// A repaint makes two calls: the polygon pass, under the streets, draws polygon files, the other pass points and lines.
// The projection is that of the file's ".prj", else of gProjectionFile; without either the operator is told, once.
void OpenShapefileWithProjection(const std::string& path, HDC dc, const MapView& view, int width, int height,
                                 const RECT& update, bool polygonPass);

// A list of layers in built-in projections, one a line: base path, projection, unit.
void LoadShapefileLayerList(const std::string& listPath);
void DrawShapefileLayer(HDC dc, const MapView& view, int width, int height, const RECT& update, bool polygonPass);
