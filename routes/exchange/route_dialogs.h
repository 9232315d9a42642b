// The windows in which the operator gives units their routes and selections. SELECTROUTE, from which the next two are
// opened, and ROUTESELECTIONLIST, the selections that a unit holds, are opened by their names with the track.
#pragma once

#include <string>

#include "platform/types.h"
#include "routes/exchange/route_messages.h"

// SELECTROUTESELECTION: when and from where the unit is to run the route.
void ShowSelectRouteSelection(HWND owner, int track, const std::string& route);

// SELECTROUTELIST: sends routes to many units, and shows how far each has come.
void ShowUnitRouteListDialog(HWND owner);
void SetUnitRouteListRow(int track);

// In ROUTESELECTIONLIST: the unit has deleted this one, or with an empty name all.
void RemoveListedSelection(int track, const RouteSelection& selection);
