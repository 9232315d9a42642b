// What feeds a track: naming its source, stopping it, and noticing that nothing comes any more.
#pragma once

#include <string>

#include "model/track_types.h"

// A short text for lists and reports: "History", "Com1-NMEA 183", "4711-GSM 0521234567".
std::string DescribeTrackSource(const TrackRecord& record);

// Ends the link of a data-link track in the way of its unit model.
void ReleaseTrackLink(int track);

// Stops the track's source. When that leaves the track inactive, its windows are told and its
// history file is closed and sorted.
void StopTrack(int track);

// TrackActivity::lineState of a vehicle that a client has hung up. Clients can call only such a one back: what the
// operator has deactivated stays so.
constexpr int8_t kHungUp = 1;

// At shutdown: closes the history and the link of every active track.
void CloseAllTracks();

// Tells the operator why a track of this kind could not be activated.
void ShowActivationFailure(int track);

// The small jobs on all tracks that come before every pass over the ports. Repeats pending history requests and
// messages, marks the units that have been silent for too long as lost, and makes their rows in the track list blink.
void RunPeriodicUnitChecks();
