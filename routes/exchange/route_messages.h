// A route selection tells a unit which of its routes to run, when and from where. One record serves for making it, for
// deleting it, and for the unit's answers to both.
#pragma once

#include <cstdint>
#include <string>

#include "model/unit_message.h"

// RouteSelection::flags
inline constexpr uint8_t kArrivalSelection = 1, kDailySelection = 2, kBackwardSelection = 4, kSelectionFlags = 7;

struct RouteSelection {
    bool operator==(const RouteSelection&) const = default;

    std::string route = {};  // in a delete, empty for all
    uint8_t flags = 0;
    uint32_t time = 0;  // local clock seconds; of a daily selection, seconds after midnight
    int32_t latitude = 0;
    int32_t longitude = -1;  // -1: no place
};

// The 22 bytes from the offset on.
RouteSelection ReadRouteSelection(const UnitMessageView& message, size_t offset = kUnitMessageHead);
UnitMessage RouteSelectionMessage(uint8_t type, const RouteSelection& selection);

// One that starts at the first stop of a bus line's direction; without a place when there is no such stop.
RouteSelection SelectionFromFirstStop(const std::string& route, int64_t localTime);

// Units keep 8 letters of a route's name, and would take a longer one for another route. False when it is longer; the
// operator has been told.
bool CanUnitsKnow(const std::string& route);

// Both are repeated until the unit answers.
void QueueRouteSelection(int track, const RouteSelection& selection);
void QueueSelectionDelete(int track, const RouteSelection& selection);

// A vehicle of the gateway that is served and not off line; and one that also has an address.
bool IsOnLineForRoutes(int track);
bool CanTakeRoutes(int track);
