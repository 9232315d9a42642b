// Every kind of device that has a reader, and what it says when it is well.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "model/unit_message.h"
#include "unitcomm/ports/port_table.h"

struct FuzzedDevice {
    DeviceCode code;
    char link;  // of the unit behind it; 0 for a track of kind 'G'
    // Ends whatever a damaged input has begun.
    std::string separator;
    // A unit's message on its line; null for devices that carry none.
    std::string (*carry)(const UnitMessage& message);
    // Its other traffic. Without `carry`, the first must be seen to be understood.
    std::vector<std::string> samples = {};
};

// The position is the port. The last one has none: it is the satellite station, on a socket.
std::span<const FuzzedDevice> FuzzedDevices();
