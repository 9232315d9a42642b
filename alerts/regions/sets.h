// Which of the three sets of regions is open, and how each is kept: the user's own ("alerts") on the server, the local
// one on this station alone, and the organisation's as the circles of the server's "orgAlerts.circle".
#pragma once

#include <vector>

#include "alerts/regions/record.h"

// Before the open set is changed to these regions: sees to it that they are offered to the server, and outlive a lost
// link or a crash until then. False when that fails.
bool KeepChangeForServer(const std::vector<AlertRegion>& regions);
