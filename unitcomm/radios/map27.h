// A trunked radio that speaks MAP27: an acknowledged link, and over it typed messages to and from the network.
#pragma once

#include "model/unit_message.h"

// Nothing happens without a radio that can carry it, or for 88 bytes and more.
bool QueueMap27Message(int prefix, int identity, UnitMessageView message);
