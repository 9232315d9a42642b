// The events that a unit reports: regions, stops, speeding, inputs and the rest.
#pragma once

#include "unitcomm/unit_message.h"

// The 50-byte event record. Port -1: it came through the gateway, which has already moved the track when it is fresh.
void HandleUnitEventReport(int port, const UnitMessageView& message, int track);
