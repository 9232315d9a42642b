// Units reached over UDP: binary frames through the unit IP server socket, texts through a socket of their own.
#pragma once

#include "model/unit_message.h"

// Unit numbers (IPv4 addresses) that are reached by broadcast.
inline std::vector<uint32_t> gBroadcastAddressList;

// Queue the frame for a unit of link 'c' or 'V': without runs, and with them.
void SendUnitFrameOverIp(int track, UnitMessageView message);
void SendRleUnitFrameOverIp(int track, UnitMessageView message);

// Sends at once to the "a.b.c.d:port" of the track's address text; a port other than 0 replaces that one.
void SendTextToUnitIp(int track, uint16_t port, std::string_view text);
// Reads one datagram from the track's own socket and acts on the ">...<" messages in it.
void ReceiveUnitIpData(int track);
// The same for every text unit on IP that is not off line.
void PollIpTextUnits();
