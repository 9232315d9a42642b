// What happens when a vehicle enters or leaves a region.
#pragma once

#include <cstdint>

#include "alerts/regions/record.h"
#include "platform/messages.h"

enum class RegionCrossing { Entry = 2, Exit = 4 };

// The region's sound, and a line in the window TRACKALERT; in relay mode a line to the plug-ins instead.
void RaiseAlertEvent(int track, const AlertRegion& region, RegionCrossing crossing, uint32_t time);

void DetachRegionAlertsFromTracks();

constexpr UINT kAlertLineMessage = WM_USER + 114;  // lParam: the text
