// What units report, or fail to report, about the things that dispatch has sent them.
#pragma once

#include "unitcomm/messages/dispatcher.h"

// Moves the track to the u32 time, i32 latitude and i32 longitude at this offset, unless the time is 0.
void TakeReportedFix(int track, const UnitMessageView& report, size_t offset);

// That the vehicle has not acknowledged a command of this type; empty for what the program asks by itself.
std::string GivenUpText(int track, uint8_t type);
// Queued commands have run out of retries, which the operator is told in one note.
void ReportGivenUpCommands(const std::vector<GivenUpCommand>& commands);
