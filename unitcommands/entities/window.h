// The window that lists the regions and routes which a unit holds.
#pragma once

#include <string>
#include <vector>

#include "base/geo/projection.h"

constexpr char kEntitiesWindow[] = "REGIONMENAGEMENT";

// Offers the area of the map under the mark to the window's button "Add"; no points take the offer back.
void OfferAreaToUnit(const std::vector<GeoPoint>& points, const std::string& name);
