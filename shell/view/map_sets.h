// The operator's maps: the vector maps of "combomap.lst" and the scanned maps of "rastmaps.lst".
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapengine/address_record.h"
#include "platform/types.h"

inline constexpr int32_t kNoMapBox = -kPoleLatitude;  // as the north edge: the map could not be read
inline constexpr int kNoScaleLimit = 65535;

struct MapListEntry {
    std::string path;  // of its files, without an extension
    std::string legend;
    MapBounds box{};
    int showFrom = 0;  // map widths, in units of 1,600 m
    int showTo = kNoScaleLimit;
    bool drawn = true;
    bool version3 = false;
    bool driveReady = false;
};

struct RasterMapEntry {
    std::string path;
    std::string name;
    MapBounds box{};
    int showFrom = 0;  // map widths, in kilometres when that is the distance unit, else in units of 1,600 m
    int showTo = kNoScaleLimit;
    bool shown = true;
};

inline std::vector<MapListEntry> gVectorMapList;
inline std::vector<RasterMapEntry> gRasterMapList;

// Read the list anew. A missing file gives an empty list and false.
bool LoadVectorMapList();
bool LoadRasterMapList();
void FreeMapLists();

// Finds out anew whether the map can be read, its version and its box.
void LookAtMapFiles(MapListEntry& map);

void SwapRasterMaps(size_t first, size_t second);

// What the main map shows.
MapBounds MainViewBox();

// Whether a map with this box could be read, and meets the view.
bool MapMeetsView(const MapBounds& box, const MapBounds& view);

// Whether a map is switched on, meant for this map width, and meets the box.
bool VectorMapVisible(const MapListEntry& map, double scale, const MapBounds& view);
// A map may be listed several times, with a legend for each range of scales. By the index of any of these.
const std::string& LegendInForce(int map);

// Whether a map is meant for the main map's width and meets the box, shown or not.
bool RasterMapVisible(const RasterMapEntry& map, const MapBounds& view);

// Bring the main map to the nearest width at which that map is drawn, and of a vector map also the street at the marked
// point. False when it is there already.
bool ZoomToShowMap(const MapListEntry& map);
bool ZoomToShowMap(const RasterMapEntry& map);

inline constexpr double kWideStreetsScale = 1600;
// Whether version-3 streets are bands with casings and names on a map of this width.
bool HasWideStreets(double scale);

// Keeps further drawing off the raster maps that the main view shows.
void ExcludeRasterMaps(HDC dc);

// False for a path on a drive that does not answer; such a drive is left alone for two seconds.
bool IsDriveReady(const std::string& path);
