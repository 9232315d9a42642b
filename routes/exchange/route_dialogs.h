// The windows in which the operator gives units their routes and selections.
#pragma once

#include <string>

#include "platform/types.h"
#include "routes/exchange/route_messages.h"

// SELECTROUTE, from which the next two are opened. While it is open it stays with its vehicle.
void ShowSelectRouteDialog(int track);

// SELECTROUTESELECTION: when and from where the unit is to run the route.
void ShowSelectRouteSelection(HWND owner, int track, const std::string& route);

// SELECTROUTELIST: sends routes to many units, and shows how far each has come.
void ShowUnitRouteListDialog(HWND owner);
void SetUnitRouteListRow(int track);

// The unit has deleted this one, or with an empty name all.
void RemoveListedSelection(int track, const RouteSelection& selection);

// ROUTESELECTIONLIST: the selections that a unit holds. It stays with its vehicle, too.
void ShowRouteSelectionList(int track);
