// The stops of a bus line, taken from its two route files.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "model/bus_lines.h"

// The numbers of the stops that have a sign: those of "stopSigns.txt", and those after which a vehicle is named.
using StopSigns = std::set<std::string>;
StopSigns LoadStopSigns();

// Fills the stops of both directions and adds their "$LineStops" lines. A missing file leaves its direction empty.
// Returns what is wrong with a file, at which the work has ended; empty when nothing is.
std::string ParseRouteFile(BusLineRecord& line, const StopSigns& signs, std::vector<std::string>& announcements);
