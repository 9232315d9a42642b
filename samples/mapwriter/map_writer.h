// Makes the program's map files from a town. Everything here throws std::runtime_error when it cannot.
#pragma once

#include <string>

#include "samples/mapwriter/town.h"

// Where InstallMap puts things, from the data folder.
inline const std::string kInstalledLegend = "maps/streets.lgd";

// Makes the current folder a data folder that shows the town: writes "maps/<name>.*" with streets of version 2 or 3
// and areas, writes the legend, and adds the map to "combomap.lst". Returns the base path of the map.
std::string InstallMap(const Town& town, const std::string& name, int version = 3);

// Adds the cities to the place tags of the data folder and the other places to its landmarks (which are drawn over the
// street names), unless there is one at the same point. Landmark types are written when there are none.
void InstallPlaces(const std::vector<TownPlace>& places);

inline std::string InstallSampleTown(int version = 3) {
    return InstallMap(SampleTown(), "town", version);
}
