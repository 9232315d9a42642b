// A driver's emergency, and the alarms of units that the program does not serve.
#pragma once

#include <string>

#include "model/unit_message.h"

// For a unit whose reports are dropped: deactivated, blocked, not set up, or heard while nobody is logged in. Its
// emergency, its warning event, an input that raises an alarm or its leaving the place where it was locked still comes
// into the alarm list, under the sender's name. Any other message does nothing, and no track is touched.
void RaiseUnservedAlarm(int port, const UnitMessageView& message, const std::string& sender);
