// The vehicles that are locked in their place.
#pragma once

// The unit holds the reserved region, or no longer. The window of the locked vehicles follows.
void SetRegionLock(int track, bool locked);
