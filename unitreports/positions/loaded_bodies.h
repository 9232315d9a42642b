// Two of the bodies that follow the fix of a loaded position block: the schedule and the radio signal.
#pragma once

#include "model/track_types.h"
#include "model/unit_message.h"

ScheduleState ScheduleStateOf(int minutesLate);

// Bytes 34-35: the seconds by which the vehicle is late; negative when it is early.
void HandleScheduleAdherencePosition(int track, const UnitMessageView& message);

// Byte 33: the signal strength in dBm; bytes 34-37: a figure of the unit's. Both also go to "Skelmar.txt".
void LogUnitSignalPosition(int track, const UnitMessageView& message);
