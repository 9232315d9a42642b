// The window that lists the regions and routes which a unit holds.
#pragma once

#include <string>
#include <vector>

#include "base/geo/projection.h"

constexpr char kEntitiesWindow[] = "REGIONMENAGEMENT";

// What its two buttons for routes open; the folder of the routes, which stands above, fills this in.
struct RouteWindows {
    void (*choose)(int track);
    void (*listHeld)(int track);
};
inline RouteWindows gRouteWindows{};

// Offers the area of the map under the mark to the window's button "Add"; no points take the offer back.
void OfferAreaToUnit(const std::vector<GeoPoint>& points, const std::string& name);
