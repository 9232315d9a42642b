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
