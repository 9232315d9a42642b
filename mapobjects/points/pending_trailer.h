// What a click on the map means beside the cross.
#pragma once

// The trailer that the operator has taken off the map goes to the point that he has clicked.
void PlacePendingTrailer();
