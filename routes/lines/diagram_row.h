// One line in the diagram. The forward direction runs from right to left above the middle, the return below it.
#pragma once

#include <optional>
#include <string>

#include "base/geo/projection.h"
#include "model/bus_lines.h"
#include "platform/types.h"

inline constexpr int kDiagramRowHeight = 130;

// 0 none; 1 the next bus at each stop; 2 the bus after it; 3 both.
inline constexpr int kArrivalModes = 4;

struct DiagramView {
    int onlyDirection = 0;  // 0: both
    int arrivalMode = 0;
    bool names = false;
    bool numbers = false;
};

void DrawDiagramRow(HDC dc, const RECT& row, const BusLineRecord& line, const DiagramView& view, bool selected);

struct DiagramItem {
    std::string tip;
    int bus = -1;    // -1: a stop,
    GeoPoint place;  // at this place
};

// The bus at the point, or else the stop.
std::optional<DiagramItem> FindDiagramItem(const BusLineRecord& line, const DiagramView& view, const RECT& row,
                                           POINT point);
