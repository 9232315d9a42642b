// STILLINALERTS: the vehicles that have stayed in a region for longer than it allows.
#pragma once

#include "platform/types.h"

inline HWND gStillInAlertsWindow = nullptr;

// Lists the track when it has stayed too long and is not listed yet. The window comes forward for each new row.
void ListLongStay(int track);
// No dialog, but the check itself: for every tick. Once a minute it lists all that have stayed too long.
void StillInAlertsDlg();

// After a new fix of a track that may be listed. The window closes with its last row.
void RefreshStillInAlertsRow(int track);
// The alert regions have changed, or are back from the server.
void RefreshStillInAlertsRows();
