// The orders in which tracks are listed.
#pragma once

#include "platform/types.h"

// The values of gTrackListSortKey.
enum TrackSortKey { kSortByName = 1, kSortByDriver, kSortByLine };

// Sorts any list box whose texts are track names and whose item data are tracks, by gAreaListSortMode.
void SortListBox(HWND list);

// Negative, 0 or positive. The natural order is not transitive: never hand these to std::sort.
int CompareTracksByName(int a, int b);
int CompareTracksByDriver(int a, int b);
int CompareTracksByLine(int a, int b);
int CompareTracksByStatusColor(int a, int b);

// Order of the lists in the area windows: 1 by name, 2 by colour, anything else as they came.
inline int gAreaListSortMode = 1;
