// The orders to the units, each from the click to its end: answered, refused, withdrawn or given up.
//
// An order is one message or, for a region, a route or a list, several parts. It waits for the earlier ones about the
// same thing; those for the engine and the outputs go first. It is over after its tries, or when it is too old, and
// gUnitListener.unacknowledged hears of it.
#pragma once

#include <optional>

#include "model/unit_message.h"

struct UnitMessageNode;

// Queues a copy, unless it would only repeat the last order about the same thing. It is sent every five seconds until
// the unit answers, 10 times at most; a sticky one, a later part, 255 times, and only while it heads the queue.
void QueueUnitMessage(UnitMessageView message, UnitMessageView ackPattern, int track, bool sticky = false);
// For an order that is not repeated. It is sent at once, unless it has to wait for the link to the server or for an
// order about the same thing. False when nothing takes it.
bool SendOrderOnce(UnitMessageView message, UnitMessageView ackPattern, int track);

// Settles the one order, or part, that waits for exactly this answer. False when none has: it is a repeat, or answers
// another station.
bool DequeueAckedUnitMessage(UnitMessageView ackPattern, int track);
// The same for a reply that is its own pattern, under that type and whatever prefix the unit has put into it. Returns
// the command. When the unit refuses it, the other parts of the order end too.
std::optional<UnitMessage> DequeueAnsweredCommand(uint8_t type, UnitMessageView reply, int track, bool refused = false);
// The first that waits for this answer, left in the queue; null when there is none. Valid until the queue changes.
const UnitMessageNode* FindQueuedUnitMessage(UnitMessageView ackPattern, int track);

// The parts of a region or a route, by the number in their answers; those of a list by the type of these. Before an
// order is given anew they are dropped: behind the new beginning the unit would miss them. The name is needed since
// regions that were made in the same second have the same number.
bool HasParts(uint32_t number, int track);
void DropParts(uint32_t number, std::string_view name, int track);
// Withdraws the orders about what such an answer names, as a ticket.
void WithdrawOrders(UnitMessageView answer, int track);
void ForgetOrders(int track);
// The vehicle is no longer served: the operator is told what it has not done.
void GiveUpAllOrders(int track);

// Until the server has announced its vehicles again nothing is sent to them, and nothing given up.
bool IsLinkDown(int track);
// Sends what is due to every served track, and ends what has waited in vain.
void RetryQueuedUnitMessages();

// Queued commands are recorded by themselves; this is for those that are sent at once.
void LogQueuedUnitMessage(UnitMessageView message, UnitMessageView ackPattern);
