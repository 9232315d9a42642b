// The temperatures that units measure: with their positions, and from their memory.
#pragma once

#include <string>

// Set by whoever asks a unit for its stored temperatures and wants to see them; the first answer clears it.
inline bool gTemperatureLogAwaited = false;

// The track's own name of a sensor, counted from 0, or else the organisation's; empty when it has none.
const std::string& SensorName(int track, int sensor);

// Repaints the window REFHEBAREA, when it is open.
void RefreshRefrigeratedAreas();
