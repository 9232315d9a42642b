// Building a command and sending it at once. unitcomm has the rest: BlankUnitMessage and PutField to build one,
// QueueUnitMessage and AckPattern for a command that is repeated until the unit answers.
#pragma once

#include <string>
#include <string_view>

#include "model/unit_message.h"
#include "shell/windows/unit_windows.h"

// At most `width` bytes of the text; no terminator is written. The second puts Hebrew into display order.
void PutText(UnitMessage& command, size_t offset, std::string_view text, size_t width);
void PutDisplayText(UnitMessage& command, size_t offset, std::string_view text, size_t width);

// Addresses travel as four bytes in written order.
std::string IpAddressText(UnitMessageView message, size_t offset = 0);

// Whether there is such a track and a port that serves it.
bool HasServingPort(int track);

// The same for a command that is to be queued. When the vehicle comes back it would be dropped, so the operator is
// told.
bool CanQueueFor(int track);

// What the operator orders or asks. Nothing is repeated. False, and he is told, when no link takes it; but an order, of
// which the answer is known, waits for the link to the server. `answer` is needed where command_table.h lacks it.
bool SendNow(int track, UnitMessageView command, UnitMessage answer = {});
bool SendShortUnitCommand(int track, uint8_t type);  // the head alone

// A unit behind a Kenwood trunked radio is asked by a status call for the answer of this type. False on any other port.
bool SendKenwoodStatusCall(int track, int status, uint8_t answerType);

// Sends the unit the question of this type.
UnitAction Asking(uint8_t type);
// Brings the unit's window of that name to the front, or runs it as a dialog over this one.
UnitAction OpeningPage(const char* name);
UnitAction OpeningDialog(const char* name);
