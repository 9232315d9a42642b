// The status strip under the map.
#pragma once

void ToggleTrackListWindow();  // the status strip
