// The driving route that the operator has asked the routing service for, through the gateway.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/geo/projection.h"

inline constexpr char kDirectionsFile[] = "route-directions.txt";

struct PlannedRoutePoint {
    GeoPoint position;
    std::string text;
};

inline std::vector<PlannedRoutePoint> gPlannedRoutePoints;  // as the list of ROUTEPLANNINGHEB had them
inline std::vector<GeoPoint> gRouteLinePoints;              // where each direction applies
inline bool gRouteRequestPending = false;

// For the way from the first point over the others to the last. False, with a message, without a link.
bool RequestRoute(HWND dialog, const std::vector<GeoPoint>& points);

// What follows "Route-Info-Response,": two numbers, then "text;latitude;longitude;" for each direction.
void HandleRouteInfoResponse(std::string_view answer);

// Whether the operator waits for a route and this one begins where his does. Clients ask for routes too, and an answer
// does not say whose it is.
bool MayBeAwaitedRoute(std::string_view answer);

// ROUTEPLANNING, or ROUTEPLANNINGHEB in the Hebrew interface.
void OpenRoutePlanning();
void CloseRoutePlanning();

// Has an open ROUTEPLANNINGDISPLAY show the present route.
void RefreshRouteDirections();
