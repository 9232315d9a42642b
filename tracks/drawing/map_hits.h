// The track at the marked point, and bringing the map to a track.
#pragma once

// The track for which the map menu was opened last; the menu's commands act on it.
inline int gContextTrack = -1;

// The position is drawn within 7 pixels of the marked point, in x and in y.
bool IsAtMarkedPoint(int latitude, int longitude);

enum class TrackFilter { OnLine, ActiveGateway };

// The lowest-numbered track, from `first` on, whose newest fix lies at the marked point; -1 when there is none.
int FindTrackAtMark(TrackFilter filter, int first = 0);

// For the operator: makes the track's newest fix the marked point and the middle of the map, and selects the track, for
// what he writes next is meant for it. Nothing for a track without a fix, nor for a replayed record without a place.
void CentreMapOnTrack(int track);

// The same, but the map moves only when the track is out of sight.
void ShowTrackOnMap(int track);

// The map stays where it is until the track leaves it.
void ChangeFollowedTrack(int track);

// Shows the track and makes it the one that the map follows.
void FollowOnMap(int track);
