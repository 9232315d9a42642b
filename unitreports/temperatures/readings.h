// The temperatures that units measure: with their positions, and from their memory.
#pragma once

#include <string>

#include "model/unit_message.h"

// The track's own name of a sensor, counted from 0, or else the organisation's; empty when it has none.
const std::string& SensorName(int track, int sensor);

// For the bodies of a loaded position block that carry temperatures.
using PositionBodyHandler = void(int track, const UnitMessageView& block);
PositionBodyHandler HandleProbeTemperature, HandleSensorTemperatures, HandleTempHumidityBlock;

// Repaints the window REFHEBAREA, when it is open.
void RefreshRefrigeratedAreas();
