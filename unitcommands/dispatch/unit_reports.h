// What units report, or fail to report, about the things that dispatch has sent them.
#pragma once

#include "model/unit_message.h"

// Moves the track to the u32 time, i32 latitude and i32 longitude at this offset, unless the time is 0.
void TakeReportedFix(int track, const UnitMessageView& report, size_t offset);

// A queued command has run out of retries. For a text, a list or a ticket the operator is told.
std::string UnacknowledgedText(int track, UnitMessageView command);
void ReportUnacknowledgedCommand(int track, UnitMessageView command);
