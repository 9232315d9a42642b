// Tickets: numbered tasks for a driver, which his unit acknowledges, and which he answers.
#pragma once

#include <cstdint>
#include <deque>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/geo/projection.h"
#include "unitcommands/texts/text_commands.h"

enum TicketResult { kTicketQueued = 0, kTicketTooLong = -1, kTicketBadTime = -2, kTicketNoTrack = -3 };

// The text may take 32 lines of the display. The time key is empty, or "MMDDYYhhmmss".
TicketResult SendTicketToUnit(const std::string& trackName, uint32_t ticket, const DisplayBlock& display,
                              const std::string& text, const std::string& timeKey);
void SendTicketCancelToUnit(const std::string& trackName, uint32_t ticket);

struct Ticket {
    enum State { Sent, Acknowledged, Answered, Cancelling, Closed, NotAcknowledged };

    int track = -1;
    uint32_t number = 0;
    uint32_t time = 0;  // of its sending
    std::string text;
    State state = Sent;
    bool followsCancelled = false;  // a cancelled ticket had its number, and may be confirmed as closed only now
    std::string answer = {};
    uint32_t answeredAt = 0;   // by the unit's clock
    bool isOperators = false;  // he is shown the answer; all others come from database clients
};

// Those sent in this log-in, oldest first. The oldest make room once there are a thousand.
inline std::deque<Ticket> gTickets;

// The vehicles' tasks: the numbers of the tickets that their drivers have, also from other stations.
inline std::set<std::pair<int, uint32_t>> gOpenTasks;  // by track
void NoteOpenTask(int track, uint32_t ticket, bool open);

// One that has not been used lately, here or before the program was started.
uint32_t NextTicketNumber();

// The unit has not answered a ticket, or its cancellation, as often as it was sent.
void NoteTicketGivenUp(int track, UnitMessageView command);

// The window of tickets, when it is open.
void RefreshTicketWindow();
// What the operator is writing in the windows of tickets and missions, each behind the name of its vehicle.
std::vector<std::string> WrittenTickets();

// The operator has clicked there: the mission that he is writing, if any, leads to that place.
void SendMissionTo(GeoPoint place);
