// The windows that start and stop single tracks: the list of all tracks, and the own vehicle.
#pragma once

#include <array>
#include <string>

#include "model/track_types.h"

inline HWND gTrackActionWindow = nullptr;  // TRACKACTION
inline HWND gSelfTrackWindow = nullptr;    // SELFTRACK

// Tells these two and the communication status, when open, that the link or the receiver of a track changed; -1 for the
// set of tracks, or many links.
void NotifyTrackActionWindow(int track);

// For the lists that stand side by side, in one dialog group, as the columns of a table of tracks: they scroll
// together.
void PrepareTrackColumn(HWND list, int rowHeight = 20);
// What stands in the columns for the symbol, the name and the source.
std::array<std::string, 3> TrackCellTexts(const TrackRecord& record, bool isOwnVehicle);

// The buttons that both windows have, or one of them.
enum TrackActionButton : int {
    kActionReplay = 138,
    kActionStart = 171,
    kActionStop = 173,
    kActionFollow = 179,
    kActionStatus = 181,
    kActionControl = 182,
    kActionBackToFollowed = 183,
    kActionNote = 374,
    kActionMessage = 1007,
    kActionRadioText = 1076,
    kActionGoTo = 1437,
};
// Enables those of a window for the track selected in `list` (item data = track). A null window does nothing; with a
// null list only "back to follow" is updated.
void EnableTrackActionButtons(HWND window, HWND list);
// Does what the button stands for; nothing for another id, or without a track.
void RunTrackAction(HWND window, int button, int track);

INT_PTR SelfTrackDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// The port of a receiver or unit, chosen by the operator when there are several; -1 when there is none, or on Cancel.
int ChooseGpsPort(HWND owner, int currentPort);
