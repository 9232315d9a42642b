// The tracks that the gateway server announces.
#pragma once

#include <string_view>

// Adds or updates the track of a set-up packet.
void HandleTrackSetup(std::string_view packet);

// Empties the track tables at the end of a log-in. The history files stay.
void DiscardGatewayTracks();
