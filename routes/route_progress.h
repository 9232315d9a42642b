// How far a vehicle has come on its route.
#pragma once

#include <cstdint>
#include <string>

#include "model/track_types.h"
#include "routes/route_file.h"

// TrackActivity::routeDirection of a vehicle that waits for its departure; keptDirection then holds the direction.
inline constexpr uint8_t kDepartureAnnounced = 'd';

// From here on a bus counts for its line.
inline constexpr int32_t kUnderWayMetres = 100;

// Moves the track's segment, distance and percentage on to this position. Nothing happens without an active route.
void CheckTrackOnRoute(int track, int32_t latitude, int32_t longitude, uint32_t time, const std::string& routeName);

// Metres from a point to the segment between two points of a route.
double ProjectRouteDistance(RoutePoint point, RoutePoint first, RoutePoint second);

// Metres along the route in direction 1 or 2; 0 for any other.
int32_t TravelledDistance(const TrackActivity& activity, int direction);

// A vehicle that has left its route still counts for its line for ten minutes.
bool HasLongLeftRoute(const TrackActivity& activity);

// Whether the start or end of a route that a unit reports is newer than the last one. It may come late, or again, when
// the next run has begun.
bool TakeRouteEvent(int track, uint32_t time);
// Whether a report comes so late that the vehicle has started or ended a route since. It says nothing about the present
// run.
bool IsOfEarlierRun(int track, uint32_t time);

// Puts the vehicle at the start of a trip, on time and in a direction that the next check finds out.
void ResetRouteProgress(TrackActivity& activity);

// A vehicle is said to start a run of the route, by its planned departure in local clock seconds if that is known. This
// is told again whenever a colleague logs in: false when the vehicle is under way on the run, or a later one. Then only
// a departure that the first to tell it did not know is added.
bool BeginRun(int track, const std::string& route, int64_t departure = 0);
bool IsNewRun(int track, const std::string& route, int64_t departure);

// False when index and number of a stop do not belong together in direction 1 or 2. Else the vehicle has come at least
// so far.
bool MarkRouteStopPassed(int track, int direction, int stopIndex, int32_t stopNumber);

// It runs no route any more and is as at the start of a trip. The route's name stays.
void EndTrip(TrackActivity& activity);

// The same, and nothing is known of its routes and selections.
void ForgetRoute(TrackActivity& activity);

// Forgets all about routes and schedules, with the vehicle's rows in the alert windows and the selection that waits for
// the unit. Selections for later, and the routes that are being sent to it, stay.
void ResetTrackRouteState(int track);
