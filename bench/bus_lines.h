// The lines of a large bus company.
#pragma once

#include <functional>
#include <string>

#include "routes/route_file.h"

constexpr int kLines = 200, kStops = 40, kPointsPerStop = 5, kPointsOfLine = kStops * kPointsPerStop;

// A return leads back along the same points. Every fourth stop has a sign.
Route LongRoute(const std::string& name, int points, const std::function<GeoPoint(int point)>& place);

// Each direction has a run every ten minutes.
void WriteLines(const std::function<GeoPoint(int line, int point)>& place);

// Sends a track out on a line.
void PutOnLine(int track, int line, int direction);
