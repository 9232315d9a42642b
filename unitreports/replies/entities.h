// A unit's answers to the commands that store a region or a list entry in it, or delete a region.
#pragma once

// How many entries the list that is being sent has; the entry with this number is its last.
inline int gListDownloadCount = 0;

// The unit holds the reserved region, or no longer. The window of the locked vehicles follows.
void SetRegionLock(int track, bool locked);
