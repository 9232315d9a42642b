// Adds the track list, the controls panel, the status windows and the map's track menus to the program.
#pragma once

// After RegisterTracks: the tool bar offers only the windows that are registered by then.
void RegisterTrackPanels();
