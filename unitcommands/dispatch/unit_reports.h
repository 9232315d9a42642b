// What units report about the things that dispatch has sent them.
#pragma once

#include "unitcomm/messages/dispatcher.h"

// Moves the track to the u32 time, i32 latitude and i32 longitude at this offset, unless the time is 0.
void TakeReportedFix(int track, const UnitMessageView& report, size_t offset);
