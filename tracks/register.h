// Adds the tracks on the map, their histories and the replay windows to the program.
#pragma once

void RegisterTracks();
