// The window that shows what a unit's receiver sees, and how strong its radio signal is.
#pragma once

// Asks the unit. Its answer opens the window; one that nobody here asked for does not.
void RequestGpsHealth(int track);

inline int gGpsHealthTrack = -1;  // whose window is still to open
