// The stops of the current route on the map.
#pragma once

#include <optional>
#include <string>

#include "model/bus_lines.h"

struct MarkedStop {
    std::string route;  // the current route's name
    LineStopRecord stop;
};

// The first numbered stop at the marked point; nothing also when the current route is no bus line.
std::optional<MarkedStop> FindCurrentRouteStopAtMark();

// Offers the arrivals at that stop, in the Hebrew interface. Returns whether it did.
bool ShowStopPopupMenu();
