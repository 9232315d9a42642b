// The commands that load an alert region into a unit, which then watches it by itself.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/geo/projection.h"
#include "model/unit_message.h"

struct AlertRegion;

// A circle that is in no table, and what the unit answers to it.
struct CircleOrder {
    UnitMessage command, answer;
};
CircleOrder NewCircleOrder(const char* name, uint8_t actions, GeoPoint centre, int32_t radius);

// Kind 0 without a name stands for all.
void QueueEntityDeletion(int track, uint8_t kind, const std::string& name);

// Sends the region by its shape, and counts what it sends while a download to the track is pending.
void BuildUnitAlertConfigCommand(int track, const AlertRegion& region);

// What the two functions for database clients return.
constexpr int kEntityQueued = 0, kEntityNoTrack = -1, kEntityNoRegion = 1;

// What a unit does when it enters a region, or leaves it.
struct EntityActions {
    int storeEvent = 0;
    int storePosition = 0;
    int transmit = 0;  // 1 the event, 2 an emergency
};

// Gives a region of the table new actions. A polygon must be in the unit already.
int BuildUnitConfigCommand(const std::string& trackName, const std::string& regionName, const EntityActions& entry,
                           const EntityActions& exit);

// A circle or a rectangle that is in no table. Of the flags and options the lowest bit counts.
struct ClientEntity {
    std::string name;
    std::array<int, 8> flags{};
    uint32_t creationTime = 0;
    int margin = 0;
    int delaySeconds = 0;
    int days = 0;
    int safeRegion = 0;
    int startMinute = 0;
    int endMinute = 0;
    int speedLimit = 0;
    std::array<int, 6> options{};
    int kind = 0;                          // 1 circle, 2 rectangle
    std::array<int32_t, 4> coordinates{};  // latitude and longitude, of the centre or of two corners
    int32_t radius = 0;
};
int BuildUnitConfigCommandBits(const std::string& trackName, const ClientEntity& entity);
