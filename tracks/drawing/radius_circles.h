// The circles that mark events on the map.
#pragma once

#include "platform/types.h"

#include <vector>

struct RadiusCircle {
    int latitude = 0;
    int longitude = 0;
    COLORREF color = 0;
    double radius = 0;  // metres
};

inline std::vector<RadiusCircle> gRadiusCircles;
inline bool gRadiusCirclesShown = false;  // drawn and blinking
inline int gSelectedRadiusCircle = -1;    // the one at the marked point

void AddRadiusCircle(const RadiusCircle& circle);

// Removes the circle, if there is one with this index, and drops the selection.
void RemoveRadiusCircle(int index);

// The first circle whose centre lies within `metres` of the position; -1 when there is none.
int FindRadiusCircle(int latitude, int longitude, double metres);
