// TRACKSETUP, the editor of the track table, and what its pages need. All of them work on a copy of the table.
#pragma once

#include <vector>

#include "model/track_types.h"

inline HWND gTrackSetupDialog = nullptr;
inline std::vector<TrackRecord> gSetupTracks;  // row by row, while it is open

// The row that a page edits; -1 when there is none.
int SetupTrackRow();

// After a page has changed that row.
void RefreshSetupTrackRow();

// Whether the track itself still uses the modem string that this row has in the copy.
bool IsModemStringInUse(int row);
