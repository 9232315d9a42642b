// What feeds a track: naming its source, and stopping it.
#pragma once

#include <string>

#include "model/track_types.h"

// A short text for lists and reports: "History", "Com1-NMEA 183", "4711-GSM 0521234567".
std::string DescribeTrackSource(const TrackRecord& record);

// Sends kTrackStoppedMessage to the windows that may be showing the track.
void TellWindowsTrackStopped(int track);

// Ends the link of a data-link track in the way of its unit model.
void ReleaseTrackLink(int track);

// Stops the track's source. When that leaves the track inactive, its windows are told and its
// history file is closed and sorted.
void StopTrack(int track);

// At shutdown: closes the history and the link of every active track.
void CloseAllTracks();

// Tells the operator why a track of this kind could not be activated.
void ShowActivationFailure(int track);
