// The areas of a map (parks, water, districts), in the files ".bnd", ".ply" and ".pnm" of its base path.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "mapengine/address_record.h"
#include "platform/types.h"

struct AreaPolygon {
    MapBounds box;
    uint32_t recordNumber = 0;
    uint16_t pointCount = 0;
    uint8_t type = 0;
    uint8_t subtype = 0;
    std::string name;
};

constexpr uint32_t kPolygonRecordSize = 28;

enum PolygonLayerFlags { kDrawAreas = 1, kDrawAreaNames = 2 };

// Names are drawn in the context's font and text colour, clear of the street names that `window` shows and of the boxes
// in `taken`, to which theirs are added: one list serves all maps of a drawing.
// A second context, which may be null, gets the same drawing.
// Returns 0, or what the yield hook answered when it broke the drawing off.
int DrawPolygonLayers(const std::string& basePath, HDC dc, HDC second, const MapView& view, int width, int height,
                      const RECT& update, const std::string& legendPath, int flags, HWND window = {},
                      std::vector<RECT>* taken = nullptr);

// The last area of the files that holds the point. With a legend, types that it switches off are passed over.
std::optional<AreaPolygon> FindAreaPolygonAtPoint(const std::string& basePath, int32_t lat, int32_t lon,
                                                  const std::string& legendPath = {});

// `offset` is the record's number times kPolygonRecordSize.
std::optional<AreaPolygon> ReadPolygonRecord(const std::string& basePath, uint32_t offset);

// Empty when there is no such record.
std::vector<GeoPoint> ReadPolygonPoints(const std::string& basePath, uint32_t recordNumber);

// Visits the areas that meet the box, but none whose name is that of the one before; `visit` returns true to stop.
// 1: all were visited; -1: stopped; 0: the map has no areas there.
int ForEachPolygonNameInBox(const std::string& basePath, int32_t minLat, int32_t west, int32_t maxLat, int32_t east,
                            const std::function<bool(uint32_t offset, const std::string& name)>& visit);
