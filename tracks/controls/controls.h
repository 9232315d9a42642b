// The row of command buttons under the map, and putting tracks on and off line.
#pragma once

#include "tracks/track_messages.h"

// Set once the operator has agreed to capture all vehicles; the question is not asked again.
inline bool gCaptureAllConfirmed = false;

// The track to which the operator is writing a short text, or -1.
inline int gAddressee = -1;

// Puts a track on line in the way its kind needs; a history track starts its replay.
void ActivateTrack(int track);
void DeactivateTrack(int track);

// Asks the operator which part of the vehicle's past he wants, and where it is to come from, and shows its first fix.
void StartReplay(int track);
// The same without the question, for a track whose file is in order.
void BeginReplay(int track);

// Puts every listed track on line, without a message to its unit, or takes it off.
void ActivateListedTracks();
void DeactivateListedTracks();

// Starts the track's source again, or asks the gateway for its position.
void PollTrackByMedium(int track);

// Connects a unit with a link of its own by its link letter. Tetra units are connected only on request.
void ConnectUnit(int track, bool withTetra);

// A post-it that says what a button of the row does.
void ShowControlHelp2(HWND control);
