// Units reached over UDP: binary frames through the unit IP server socket, texts through a socket of their own.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "model/unit_message.h"
#include "platform/socket.h"

// Queue the frame for a unit of a fixed or variable IP link: without runs, and with them.
bool SendUnitFrameOverIp(int track, UnitMessageView message);
bool SendRleUnitFrameOverIp(int track, UnitMessageView message);

// Sends at once to the "a.b.c.d:port" of the track's address text; a port other than 0 replaces that one.
void SendTextToUnitIp(int track, uint16_t port, std::string_view text);

// Polls of units on the IP links. No link to a unit IP server is ever opened, which the operator is told.
void SendZpuIpPoll(int track);
void SendZpuCdpdPoll(int track);

// For a unit that speaks texts over a socket of its own: asks for its position; closes that socket.
void SendUnitQueryLine(int track);
void CloseUnitSocket(int track);

// What the track's address text names; nothing when it names none.
std::optional<SocketAddress> UnitAddress(int track);
