// The two windows that show one live track: the strip under the map and the status panel with the traffic log.
#pragma once

#include "platform/types.h"

struct PositionFix;

inline HWND gTrackStatusWindow = nullptr;  // the strip: TRACKSTATUS
inline int gStatusTrack = -1;              // the track it shows
inline int gStatusTempChoice = 0;

// To be called after a track's fix, speed, event, inputs or temperatures changed: when the strip shows that track it
// refreshes itself, later and once for many calls.
void RefreshTrackStatusWindow(int track);

// Makes the strip show this track, when it is open.
void ShowTrackInStatusWindow(int track);

// Makes it show nothing, for the track numbers are about to lose their meaning.
void ClearTrackStatusWindow();

// Opens or closes the strip as gStatusPanelMode says; it stays closed in the history view.
void OpenOrCloseTrackStatusWindow();
void ToggleTrackListWindow();  // by the operator

// Shows the track in the status panel, or in the replay status window when it is a history track.
void ShowTrackStatusPanel(int track);

// Writes the track's newest fix and temperatures into the panel.
void FillSensorStatusPanel(HWND panel, int track);

// The same after a new fix, when the panel is open and shows this track.
void RefreshSensorStatusPanel(int track);
