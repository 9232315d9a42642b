// The organisation's regions as the server keeps them: circles with their names, and nothing else.
#pragma once

#include <vector>

#include "alerts/regions/record.h"

constexpr char kCirclesFile[] = "orgAlerts.circle";

// The creation time of each, by which units know it, follows from its line alone: it is the same at every station.
std::vector<AlertRegion> ReadCircles();

// Writes the circles among these regions, and marks the file as changed.
bool WriteCircles(const std::vector<AlertRegion>& regions);
