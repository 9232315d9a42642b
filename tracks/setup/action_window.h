// The windows that start and stop single tracks: the list of all tracks, and the own vehicle.
#pragma once

#include <string>

#include "model/track_types.h"

inline HWND gTrackActionWindow = nullptr;  // TRACKACTION
inline HWND gSelfTrackWindow = nullptr;    // SELFTRACK

// Tells these two and the communication status, when open, that the link or the receiver of a track changed; -1 for the
// set of tracks.
void NotifyTrackActionWindow(int track);
// The same after a change to many links at once.
void NotifyLinkStates();

// For the lists that stand side by side, in one dialog group, as the columns of a table of tracks: they scroll
// together.
void PrepareTrackColumn(HWND list, int rowHeight = 20);
std::string SymbolCellText(const TrackRecord& record);
std::string NameCellText(const TrackRecord& record, bool isOwnVehicle);

// The first two columns of TRACKACTION.
constexpr int kActionStateList = 178, kActionFollowList = 177;

// The buttons that both windows have, or one of them.
enum TrackActionButton : int {
    kActionReplay = 138,
    kActionStart = 171,
    kActionStop = 173,
    kActionFollow = 179,
    kActionLocate = 180,
    kActionStatus = 181,
    kActionControl = 182,
    kActionBackToFollowed = 183,
    kActionNote = 374,
    kActionMessage = 1007,
    kActionQuery = 1067,
    kActionRadioText = 1076,
    kActionGoTo = 1437,
};
// Does what the button stands for; nothing for another id, or without a track.
void RunTrackAction(HWND window, int button, int track);
