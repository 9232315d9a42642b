// The track list panel beside the map. Its selected row is the selected track of the whole program.
#pragma once

#include "platform/types.h"

#include <vector>

// Controls of TRACKCLIENTMANAGER.
constexpr int kTrackInfoBox = 155;
constexpr int kTrackListBox = 1349;
constexpr int kSubTerritoryCombo = 1702;
constexpr int kTruckTypeCombo = 1703;
constexpr int kTerritoryCombo = 1704;
constexpr int kStatusCombo = 1705;

// The entry of the status combo that stands for the history view.
constexpr int kHistoryStatusEntry = 6;

// The values of gTrackListSortKey.
enum TrackSortKey { kSortByName = 1, kSortByDriver, kSortByLine };

inline HWND gTrackListWindow = nullptr;
inline int gStatusFilter = 0;         // chosen entry of the status combo
inline bool gListBlinkPhase = false;  // flips every 350 ms
inline bool gTrackInfoBoxShown = false;
inline bool gTrackListStretched = false;
inline bool gTrackListScrollBarHidden = false;

// The track of the selected row; -1 when there is none.
int SelectedTrack();

// Selects the track's row and scrolls it into view, without asking the unit anything. False when it is not listed.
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

// Writes the current counts into the entries of the status combo.
void FillStatusFilterCombo();

// Fills the territory and truck-type combos from gTerritories and gTruckTypes, keeping choices that still exist.
void FillTrackListFilters();

// Chooses an entry of the status combo as the operator would; kHistoryStatusEntry enters the history view and any
// other entry leaves it.
void ChooseStatusFilter(int entry);

// For whoever is about to open a history track. Replays that are running go on.
void EnterHistoryView();

// Applies gTrackListLargeRows to the rows.
void SetTrackListRowHeight();

// The three tool bar buttons that change the panel; each flips its flag above.
void ToggleTrackInfoBox();
void ToggleTrackListStretch();
void ToggleTrackListScrollBar();

// Sorts any list box whose texts are track names and whose item data are tracks, by gAreaListSortMode.
void SortListBox(HWND list);

// Dark or white, whichever can be read on this ground.
COLORREF TextColourOn(COLORREF ground);

// Negative, 0 or positive. The natural order is not transitive: never hand these to std::sort.
int CompareTracksByName(int a, int b);
int CompareTracksByDriver(int a, int b);
int CompareTracksByLine(int a, int b);
int CompareTracksByStatusColor(int a, int b);

// Order of the lists in the area windows: 1 by name, 2 by colour, anything else as they came.
inline int gAreaListSortMode = 1;
