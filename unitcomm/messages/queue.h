// Each track's queue of commands, sent every five seconds until the unit acknowledges them.
#pragma once

#include <optional>

#include "model/unit_message.h"

struct UnitMessageNode;

// Queues a copy, unless the same bytes are queued already and no other order has replaced them. It is sent 10 times at
// most; a sticky one 255 times, and only while it heads the queue.
void QueueUnitMessage(UnitMessageView message, UnitMessageView ackPattern, int track, bool sticky = false);
// For a command that has been sent and is not repeated: it counts as given up when no such answer comes. While the link
// is down it is for one that is still to be sent.
void AwaitAcknowledgement(UnitMessageView command, UnitMessageView ackPattern, int track);
// Whether such a command, or one in the queue, waits for this answer.
bool IsAwaited(UnitMessageView ackPattern, int track);
// Those that still wait.
std::vector<UnitMessageNode> OrdersOf(int track);
void ForgetOrders(int track);
// The sticky entries of one transfer, such as the points of a region, by the number with which their answers begin.
// Before it is sent once more, they are dropped: behind the new beginning the unit would miss them.
bool HasParts(uint32_t transfer, int track);
void DropParts(uint32_t transfer, int track);
// Until the server has announced its vehicles again nothing is sent to them, and nothing given up.
bool IsLinkDown(int track);
// The server has no such vehicle any more.
void GiveUpAllOrders(int track);
// Sends what is due among the first two entries of every served track.
void RetryQueuedUnitMessages();
// Settles the one command that waits for exactly this answer, and of those in the queue the first; a sticky one only at
// the head. False when nothing has waited for it: it is a repeat, or answers another station.
bool DequeueAckedUnitMessage(UnitMessageView ackPattern, int track);
// The same for a reply that is its own pattern, under that type and whatever prefix the unit has put into it. Returns
// the command when that was in the queue.
std::optional<UnitMessage> DequeueAnsweredCommand(uint8_t type, UnitMessageView reply, int track);
// The entry that waits for this answer, left in the queue; null when there is none. Valid until the queue changes.
const UnitMessageNode* FindQueuedUnitMessage(UnitMessageView ackPattern, int track);

// Queued commands are recorded by themselves; this is for those that are sent at once.
void LogQueuedUnitMessage(UnitMessageView message, UnitMessageView ackPattern);
