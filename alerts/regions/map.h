// The regions on the main map: how they are drawn, picked and dragged.
#pragma once

#include <string>

#include "alerts/regions/record.h"

// Hidden regions are still watched.
inline bool gAlertRegionsShown = true;

// The name of the region that the operator has clicked or chosen last; empty again once the map has moved.
inline std::string gCurrentAlertRegion;

// The region that a click at the mark means; null for none. Unlike AlertRegionAt it takes a line from some pixels away,
// and prefers a small region to one that lies around it.
const AlertRegion* AlertRegionAtMark();

// Lets the operator drag the circle at that pixel of the map, if there is one.
void PickAlertCircleForDrag(int x, int y);

// As the map and the lists call it: by its display name only while that option is on.
std::string RegionLabel(const AlertRegion& region);

void SelectRegionAtMark();
