// The track list panel beside the map. Its selected row is the selected track of the whole program.
#pragma once

#include <vector>

// The track of the selected row; -1 when there is none.
int SelectedTrack();

// Selects the track's row and scrolls it into view, without asking the unit anything. When it is not listed, no row is
// selected, for what is written next would go to another vehicle.
bool SelectTrackInList(int track);

// The tracks of all rows, from the top.
std::vector<int> ListedTracks();

// Decides anew which tracks are listed (and so drawn) and in which group's colour, sorts and shows them. To be called
// after every change of the track table, a link state or a filter. Does nothing until the truck types have arrived.
void RefillTrackList();
// Has it refilled at the next tick, once for any number of changes.
inline bool gTrackListStale = false;
void TrackListTick();

// After a link state that goes by what is heard of the unit: repaints the rows now and has the list refilled within a
// second, for such states may change by the hundred.
void NoteLinkStateChange();
inline bool gLinkStatesChanged = false;

// Repaints the rows, for changes that cannot alter which tracks are listed.
void InvalidateTrackList();

// Repaints the information box when it shows this track.
void RefreshTrackInfoBox(int track);

// For whoever is about to open a history track. Replays that are running go on.
void EnterHistoryView();
// Stops the replays, closes their windows and lists all live tracks again.
void EndReplayMode();
