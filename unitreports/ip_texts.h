// Units that speak texts over UDP: their positions and alarms.
#pragma once

// Takes a datagram of every text unit on IP that is not off line.
void PollIpTextUnits();
