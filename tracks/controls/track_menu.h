// What a click on the map means for the track at the marked point.
#pragma once

// The menus of a right click at the marked point: of the track there, and "Nearest Track" where no track is.
// False when none was shown.
bool ShowTrackMenu();

bool ShowNearestTrackMenu();

// In the list of vehicles. Of several at one place none is selected.
void SelectLoneTrackAtMark();

// Asks the gateway where the track at the marked point is now. False when there is none.
bool RequestUpdateOfTrackAtMark();

// Makes the open status windows show the track, or that at the marked point, if it is on line.
void ShowTrackInPanels(int track);
void SelectTrackAtMarkInPanels();
