// What lies at the marked point of the map, and the menus and commands for it.
#pragma once

#include "platform/types.h"

// The track for which the map menu was opened last; the menu's commands act on it.
inline int gContextTrack = -1;

// The position is drawn within 7 pixels of the marked point, in x and in y.
bool IsAtMarkedPoint(int latitude, int longitude);

enum class TrackFilter { OnLine, ActiveGateway };

// The lowest-numbered track whose newest fix lies at the marked point; -1 when there is none.
int FindTrackAtMark(TrackFilter filter);

// Makes the track's newest fix the marked point and the middle of the map; nothing for a track without one.
void CentreMapOnTrack(int track);

// The same, but the map moves only when the track is out of sight.
void ShowTrackOnMap(int track);

// Shows the track and makes it the one that the map follows.
void FollowOnMap(int track);

// The menu of the track at the marked point, or "Nearest Track". True when a menu was shown.
bool ShowMapContextMenu();

// The menus for database queries and for a trailer; x and y are pixels of the map.
void ShowTrackPopupMenu(int x, int y);
void ShowTrailerPopupMenu(int x, int y);

// Asks the gateway where the track at the marked point is now. False when there is none.
bool RequestUpdateOfTrackAtMark();

// Asks the database clients about the track at the marked point, or else about the place.
void SendCrystalQueryAtMark();

// Makes the open track windows show the track at the marked point.
void SelectTrackAtMarkInPanels();
