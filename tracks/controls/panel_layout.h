// Docks the tool bar, the track list, the controls panel, the status window and the status line around the map.
#pragma once

#include "shell/view/main_map.h"

// Creates the track list and the controls panel in the main window; the tool bar exists already.
void CreateTrackPanels();

// Opens or closes the track status window by gStatusPanelMode, places everything for the main window's present size,
// and sets gViewWidth, gViewHeight and the map's scale for the room that is left, around that place.
void LayoutMapPanels(GeoPoint middle = MarkedPoint());

// While it has no buttons, as before the log-in, the controls panel leaves its room to the map.
void ShowControlsPanel(bool shown);

// A property of each button of the controls panel: its width where there is room enough.
constexpr char kFullButtonWidth[] = "FullWidth";

INT_PTR TrackControlsDialogProc(HWND panel, UINT message, WPARAM wParam, LPARAM lParam);
