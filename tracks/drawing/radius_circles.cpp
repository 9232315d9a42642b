// The circles that mark events on the map.
#include "tracks/drawing/radius_circles.h"

#include "model/lifetime.h"
#include "shell/view/main_map.h"

const BelongsToOperator kOwner{gRadiusCircles, gRadiusCirclesShown, gSelectedRadiusCircle};

void AddRadiusCircle(const RadiusCircle& circle) {
    gRadiusCircles.push_back(circle);
    gRadiusCirclesShown = true;
    RedrawMap();
}

void RemoveRadiusCircle(int index) {
    gSelectedRadiusCircle = -1;
    if (index < 0 || index >= std::ssize(gRadiusCircles)) return;
    gRadiusCircles.erase(gRadiusCircles.begin() + index);
    if (gRadiusCircles.empty()) gRadiusCirclesShown = false;
    RedrawMap();
}

int FindRadiusCircle(int latitude, int longitude, double metres) {
    for (int index = 0; index < std::ssize(gRadiusCircles); ++index) {
        const RadiusCircle& circle = gRadiusCircles[index];
        if (GeoDistance(circle.latitude, circle.longitude, latitude, longitude) <= metres) return index;
    }
    return -1;
}
