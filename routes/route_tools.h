// Small operations on the route files of the data folder.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "routes/route_file.h"

// For a route that is written: higher than before, since units load only what is newer, and unlike all that were given
// here, since their answers name a route by it. Else it is the time.
uint32_t NextRouteSerial(uint32_t before);

// Gives the route a new serial, so that units load it again. A route without points or stops stays as it is.
void RestampRouteFileHeader(const std::string& name);

// Into the files of their names, each with a new serial.
void WriteRoutes(const std::vector<Route>& routes);

// These three go through both directions of every bus line.
void RestampAllRouteFiles();
void WriteAllStopNames();  // "StopNames.lst"; restamps the routes too
void ExportRouteStops();   // "routeStops.txt"

// Hundreds of files take seconds, so those of WriteRoutes and RestampAllRouteFiles are written a few at each tick. All
// that are left are written at the end of the program, and before the operator chooses, opens or saves a route: he must
// neither send the old one nor lose his changes to an import.
void WriteWaitingRoutes(bool all = false);

// The name of the route between the two alert regions whose names, of three characters each, make up the key. Its file
// is written when there is none. Empty when there is no such route.
std::string ParseRouteRecord(const std::string& key);
