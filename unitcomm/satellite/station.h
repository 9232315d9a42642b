// The link to the InMarSat D+ station, through which units with a satellite terminal are reached.
#pragma once

#include "model/unit_message.h"

struct OceanRegion {
    uint8_t code;
    const char* shortName;
    const char* name;
};
inline constexpr OceanRegion kOceanRegions[] = {{1, "AOREGL", "Atlantic Ocean East"},
                                                {0, "AORWGL", "Atlantic Ocean West"},
                                                {2, "AORIGL", "Indian Ocean"},
                                                {3, "AORPGL", "Pacific Ocean"}};
// The short name; empty for an unknown code.
const char* LookupOceanRegionName(int code);

bool InMarSatStationConnected();

// Sends the payload to the track's terminal. Its first byte tells the kind, the second is not sent. Nothing happens
// without the station, or for a track without a terminal identifier.
void BuildInMarSatFrame(int track, UnitMessageView payload);

enum InMarSatCommand : uint8_t {
    kSatelliteActivate = 32,
    kSatellitePosition,
    kSatelliteResetGps,
    kSatelliteDeactivate,
    kSatelliteInputs
};
void SendInMarSatCommand(int track, int code);
// The payload that switches the outputs: bit n is output n + 1.
UnitMessage InMarSatOutputs(uint8_t outputs);

// On every tick: reads what the station has sent, and asks it for more every ten seconds.
void PollInMarSatStation();
// Closes the link and tells the operator.
void DisconnectInMarSatStation();
