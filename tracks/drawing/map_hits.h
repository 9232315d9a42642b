// What lies at the marked point of the map, and the menus and commands for it.
#pragma once

// The track for which the map menu was opened last; the menu's commands act on it.
inline int gContextTrack = -1;

// The position is drawn within 7 pixels of the marked point, in x and in y.
bool IsAtMarkedPoint(int latitude, int longitude);

enum class TrackFilter { OnLine, ActiveGateway };

// The lowest-numbered track whose newest fix lies at the marked point; -1 when there is none.
int FindTrackAtMark(TrackFilter filter);

// Makes the track's newest fix the marked point and the middle of the map; nothing for a track without one.
void CentreMapOnTrack(int track);

// Marks the track's newest fix; the map moves only when the track is out of sight.
void ShowTrackOnMap(int track);

// The map stays where it is until the track leaves it.
void ChangeFollowedTrack(int track);

// Shows the track and makes it the one that the map follows.
void FollowOnMap(int track);

// Names every unit in the main view to the messages plug-in.
void SelectUnitsInRegion();

// The menus of a right click at the marked point: of the track there, and "Nearest Track" where no track is.
// False when none was shown.
bool ShowTrackMenu();

bool ShowNearestTrackMenu();

// Asks the gateway where the track at the marked point is now. False when there is none.
bool RequestUpdateOfTrackAtMark();

// Makes the open track windows show the track at the marked point.
void SelectTrackAtMarkInPanels();
