// The vehicles that this station follows alone: the others hear them too, but have no buttons for them. Of two stations
// that choose the same vehicle, the last one has it.
#pragma once

// Once the operator has made his choice, perhaps in the place of an earlier one.
void ClaimExclusiveTracks();
// Once more, behind the text that releases those of all stations: those that no other station has claimed since.
void AnnounceExclusiveTracks();
