// The windows in which the operator gives units their routes and selections.
#pragma once

#include <string>

#include "platform/types.h"
#include "routes/exchange/route_messages.h"

// SELECTROUTE, from which the next two are opened. Like ROUTESELECTIONLIST it can also be opened by its name, with the
// track as the parameter.
void ShowSelectRouteDialog(int track);

// SELECTROUTESELECTION: when and from where the unit is to run the route.
void ShowSelectRouteSelection(HWND owner, int track, const std::string& route);

// SELECTROUTELIST: sends routes to many units, and shows how far each has come.
void ShowUnitRouteListDialog(HWND owner);
void SetUnitRouteListRow(int track);

// The unit has deleted this one, or with an empty name all.
void RemoveListedSelection(int track, const RouteSelection& selection);

// ROUTESELECTIONLIST: the selections that a unit holds.
void ShowRouteSelectionList(int track);
