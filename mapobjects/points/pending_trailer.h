// What a move of the marked point means beside the cross.
#pragma once

#include <cstdint>

// The trailer that the operator has taken off the map goes to the marked point.
void PlacePendingTrailer();

// ShowMapPoint for a position that has arrived by itself, or that a plug-in names: the trailer stays in his hand.
bool ShowArrivedPoint(int32_t lat, int32_t lon);
