// Putting tracks on line.
#pragma once

// Starts the track's source again, or asks the gateway for its position.
void PollTrackByMedium(int track);
