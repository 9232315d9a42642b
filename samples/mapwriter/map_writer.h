// Makes the program's map files from a town. Everything here throws std::runtime_error when it cannot.
#pragma once

#include <string>

#include "samples/mapwriter/town.h"

// Where InstallMap puts things, from the data folder.
inline const std::string kInstalledLegend = "maps/streets.lgd";
inline const std::string kSampleMap = "maps/town";

// Makes the current folder a data folder that shows the town: writes "maps/<name>.*" with streets of version 2 or 3
// and areas, writes the legend, and adds the map to "combomap.lst". Returns the base path of the map.
std::string InstallMap(const Town& town, const std::string& name, int version = 3);

inline std::string InstallSampleTown(int version = 3) {
    return InstallMap(SampleTown(), "town", version);
}
