// Hands the coming runs to their vehicles, and keeps what a vehicle needs to know of the run that it drives.
#pragma once

#include <cstdint>
#include <string>

// Announces the departures of the next five minutes and assigns those of the next two.
void CheckRouteSchedules();

// Both look for the vehicle's run that starts at this hour and minute. The first notes its end, the second its times
// for each stop.
void CheckTrackRouteSchedule(int track, const std::string& route, int64_t localTime);
void ReadRouteScheduleLine(int track, const std::string& route, int64_t localTime);

// Whether the vehicle is under way on the run that it is said to start, as whenever a colleague logs in.
bool IsStartToldAgain(int track, const std::string& route);

// The vehicle begins a run of its route: that which its driver has confirmed, else the nearest in the schedule.
void NoteRunBegun(int track);

// False when index and number of a stop do not belong together in direction 1 or 2. Else the vehicle has come at least
// so far.
bool MarkRouteStopPassed(int track, int direction, int stopIndex, int32_t stopNumber);
