// Which buttons the controls panel shows (the layout files *.tlb) and which of them are enabled.
#pragma once

#include <string>

// File name of the logged-in user's layout; empty = none.
inline std::string gCurrentLayoutFile;

// The panel shows the user's layout, not the replay layout.
inline bool gTrackLayoutShown = false;

// Reads gCurrentLayoutFile and places its buttons; when that has none, those of the user's level. In the history view
// it places the replay buttons instead.
void LayoutTrackControlButtons();

// Places the buttons of history.tlb, or all replay buttons when there is no such file.
void ShowHistoryButtonLayout();

void HideTrackControlButtons();

// Puts the same buttons into their places for the panel's present width.
void ArrangeTrackControlButtons();

// Enables the placed buttons for the selected track. Cheap: call it after anything that changes a track's state.
void RefreshTrackControlButtons();

// Selects the radius circle at the marked point and enables the two buttons that act on it.
void EnableNearPointButtons();
