// What a sub-client asks to be sent to a unit. Its record names the track from byte 2 on; one that names none is
// dropped.
#pragma once

#include "model/unit_message.h"

// Byte 11 is the number of the text, which follows: one line, or three of 38 bytes each. All sub-clients are told it.
void ForwardClientTextToUnit(UnitMessageView record);
void ForwardClientLongTextToUnit(UnitMessageView record);

// Ask for the position, and for the health of the GPS.
void ForwardClientCommandP(UnitMessageView record);
void ForwardClientCommandF(UnitMessageView record);
