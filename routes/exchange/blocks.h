// The messages in which a route goes to a unit, each with the answer that it waits for.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "model/track_types.h"
#include "model/unit_message.h"
#include "routes/route_file.h"

struct RouteBlock {
    UnitMessage message;
    UnitMessage answer;
};

RouteBlock RouteHeaderBlock(const std::string& name, const Route& route);
RouteBlock RouteClosingBlock(const std::string& alias, uint32_t serial);
RouteBlock RouteTimesBlock(uint32_t serial, const std::vector<StopTimes>& times);

// As many points or stops from `first` on as fit.
RouteBlock CoordinatesBlock(const Route& route, size_t first);
RouteBlock CheckPointsBlock(const Route& route, size_t first);
RouteBlock BusStopsBlock(const Route& route, size_t first);

// How many a message of these three kinds holds.
size_t EntriesOfBlock(UnitMessageView message);

// The answer of this type to the block that begins at `first`.
UnitMessage BlockAnswer(uint8_t type, uint32_t serial, size_t first);
