// Loads routes into a unit: the header and the coordinates at once, then check points and bus stops block by block as
// the unit answers, and at the end the stop times and the name by which the driver knows the route.
#pragma once

#include <string>
#include <vector>

#include "model/unit_message.h"

// In place of an earlier load of that route. RetrySendNewRoute begins again when the unit has answered nothing for two
// minutes, until it has it all.
void StartSendNewRoute(int track, const std::string& route);
void RetrySendNewRoute();

// Drops what has not been sent, too.
void StopRouteLoad(int track);

// Behind what waits, and only once. A route that cannot be read is skipped.
void SendRoutesToUnit(int track, const std::vector<std::string>& routes);

// Sends the track's stop times when they are as many as the route's stops.
void LogRouteTimes(int track, const std::string& route);

// For the answers "entity added" and "entity edited". False when the entity is no route.
bool HandleRouteEntityReply(int port, const UnitMessageView& reply, int track);
