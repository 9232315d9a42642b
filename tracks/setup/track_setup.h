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

// RGPSSETUP, the page of a receiver that is reached by modem. The modem strings are blocks of the file "trkdata".
INT_PTR RemoteGpsSetupDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);
void FreeModemString(uint32_t offset);  // nothing for offset 0
