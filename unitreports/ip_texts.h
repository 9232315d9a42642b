// Units that speak texts over UDP: their positions and alarms.
#pragma once

// Reads one datagram from the track's own socket and acts on the ">...<" messages in it.
void ReceiveUnitIpData(int track);
// The same for every text unit on IP that is not off line.
void PollIpTextUnits();
