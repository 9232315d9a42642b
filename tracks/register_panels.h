// Adds the track list, the controls panel, the status windows and the map's track menus to the program.
#pragma once

void RegisterTrackPanels();
