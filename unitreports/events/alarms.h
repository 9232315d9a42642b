// The door through which the alarms of units reach the operator.
#pragma once

#include <string>

#include "model/unit_message.h"

// Raises what somebody must see in a message. It is asked of each one, before anybody asks whether the vehicle is
// active, served here or set up; `track` is -1 for one that is not, which has only the sender's name. Port -1: the
// gateway has rebuilt the message.
void RaiseAlarms(int port, const UnitMessageView& message, int track, const std::string& sender);
