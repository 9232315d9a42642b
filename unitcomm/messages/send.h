// The one door through which messages leave for units.
#pragma once

#include "model/unit_message.h"

// Sends at once, through the gateway, an IP link or the device on the port. False when none of them takes it. Nothing
// tells whether it arrives: what must goes through QueueUnitMessage.
bool SendUnitMessage(int port, int track, UnitMessageView message);

// How a kind of device carries a message; false when it cannot.
using UnitCarrier = bool (*)(int port, int track, UnitMessageView message);
void SetUnitCarrier(int deviceCode, UnitCarrier carrier);

// Asks a unit to say hello, in the form that its link needs.
void SendUnitPollCommand(int port, int track);
// Asks for the positions that the unit has stored since that time, and notes the request as pending.
void SendHistoryRequest(int track, uint32_t since);

// Writes the short status call of an MPT1327 radio; nothing for a unit number above 9999.
enum class MptStatus { Poll = 1, HelloAnswer = 2, AskPosition = 3 };
void SendMptStatus(int port, int track, MptStatus status);
