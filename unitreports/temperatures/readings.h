// The temperatures that units measure: with their positions, and from their memory.
#pragma once

#include <string>

// The track's own name of a sensor, counted from 0, or else the organisation's; empty when it has none.
const std::string& SensorName(int track, int sensor);

// Repaints the window REFHEBAREA, when it is open.
void RefreshRefrigeratedAreas();
