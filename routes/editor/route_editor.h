// The current route: the one that is being edited, or that was opened to be looked at.
#pragma once

#include <string>
#include <vector>

#include "routes/route_file.h"

inline bool gRouteShown = false;
inline std::string gCurrentRouteFile;  // its whole path; empty until the route is saved
std::string CurrentRouteName();        // "01201000"

inline RouteFileHeader gRouteHeader;
inline std::vector<RoutePoint> gRoutePoints;

// A stop as the editor holds it. It goes with its point: where the route comes by again, the position alone would not
// tell the visits apart.
using CheckPointRecord = RouteStopRecord;
inline std::vector<CheckPointRecord> gCheckPoints;

// Makes the file the current route, and frames it on the map, unless the operator keeps the one that he has not saved.
// False, and nothing changes, when it cannot be read.
bool ShowCurrentRoute(const std::string& path);

bool MayDiscardRoute();  // asks when it holds unsaved changes

void ZoomToRoute();

// Puts the text behind the main window's usual title; an empty one leaves just that.
void ShowInTitle(const std::string& text);

// Turns the first "*.msl" of the data folder, a list of the names of saved locations, into a route of that name.
void ConvertMslToRoute();

// While the editor sets the arrival at points: a click on a point asks for its data. False for any other click.
bool AskRoutePointData();

void RegisterRouteEditor();

// As the state of the route and the rights of the operator allow.
void EnableRouteButtons();

// The operator has marked a point: the editor may take it into the route.
void OnMapClick();
