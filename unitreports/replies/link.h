// The reports that concern the link to a unit: its hello, its acknowledgements, and its replies about itself.
#pragma once

#include "unitcomm/messages/unit_message.h"

// Type 100: answers, binds the track to the port and asks for its position.
void HandleHelloReport(int port, const UnitMessageView& message, int track);

// Types 133 and 194 acknowledge a text, 135 a distress text.
void HandleAckMessageReport(int port, const UnitMessageView& message, int track);
void HandleEmergencyAckReport(int port, const UnitMessageView& message, int track);
