// The reports that concern the link to a unit: its hello, its acknowledgements, and its replies about itself.
#pragma once

#include "unitcomm/unit_message.h"

// Type 100: answers, binds the track to the port and asks for its position.
void HandleHelloReport(int port, const UnitMessageView& message, int track);

// Types 133 and 194 acknowledge a text, 135 a distress text.
void HandleAckMessageReport(int port, const UnitMessageView& message, int track);
void HandleEmergencyAckReport(int port, const UnitMessageView& message, int track);

// Fills the dispatcher's rows of the positions in rarer forms, of relayed data, and of the replies that fill a
// unit's settings window.
void RegisterUnitReplies();

// Fills those, the rows of the handlers above and of the live positions, and registers the two pop-up windows.
void RegisterLinkReports();
