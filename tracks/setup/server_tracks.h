// The tracks that the gateway server announces.
#pragma once

// Empties the track tables at the end of a log-in. The history files stay.
void DiscardGatewayTracks();
