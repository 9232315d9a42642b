// SELECTALERTLIST: loads alert regions into the units of vehicles, which then watch them by themselves.
#pragma once

#include <string>
#include <vector>

#include "alerts/regions/record.h"

// Opens the window with this vehicle chosen.
void ShowSendAlertListDialog(int track);

// Queues at most 255 regions for the unit, and begins to count its acknowledgements anew.
void SendRegionsToUnit(int track, const std::vector<AlertRegion>& regions);

// The unit's row of counters in that window: how many circles, shapes and points it has acknowledged, of how many.
std::string UnitCountersText(int track);

// Rewrites the track's row of counters in SELECTALERTLIST, while that refreshes by itself.
void UpdateUnitCountersRow(int track);
// The unit has its regions. The window closes with its last unit.
void DeselectSentUnit(int track);
