// The routing service behind the gateway: driving directions along the streets of a town.
#pragma once

#include <string>
#include <string_view>

#include "samples/standin/roads.h"

// The "Route-Info-Response" to a "Get-Route-Info": the number of directions, the length in metres, and the directions.
// There are none when a place lies far from the streets or cannot be reached.
std::string AnswerRouteRequest(const RoadNet& roads, std::string_view request);
