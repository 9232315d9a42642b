// A vehicle's unit that does what it is ordered, keeps the outcome, and answers as well as its link allows.
#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "model/unit_message.h"
#include "samples/standin/server.h"

class KeepingUnit {
public:
    KeepingUnit(StandInServer& server, const std::string& vehicle) : server_(server), vehicle_(vehicle) {}

    // For StandInServer::intercept: whether the packet is a message for this unit, which then has it.
    bool Takes(std::string_view packet);
    // Sends the answers that are due. Call it at least every second.
    void Serve();

    bool isAway = false;
    bool isFull = false;      // it refuses whatever it would have to store
    bool isUnread = false;    // it reports its position, but nobody answers the notes at its terminal
    int answers = 1;          // to each order; the second comes some seconds behind the first
    int secondsToAnswer = 0;  // what has left arrives, even when the unit is away by then

    struct Kept {
        std::string state;
        uint32_t orderedAt = 0;  // tick counts of the last message about it, obeyed or not, and of the answer
        uint32_t answeredAt = 0;
    };
    // By what it is: the "engine" is "locked", the "display" shows a text, the region "Yard" is there.
    std::map<std::string, Kept> keeps;

private:
    struct Transfer {
        std::string subject, state;
        size_t missing = 0;  // entries of its blocks
        std::set<std::pair<uint8_t, uint16_t>> blocks = {};
    };

    struct Answer {
        std::string bytes;
        uint32_t orderedAt;
    };

    bool Obey(UnitMessageView order);
    Kept& Touch(const std::string& subject);
    bool Store(const std::string& subject, const std::string& state);
    bool Begin(uint32_t number, Transfer transfer);
    bool TakeBlock(UnitMessageView block, uint16_t count);
    bool TakeListEntry(UnitMessageView entry);
    bool Delete(const std::string& subject, bool all);

    StandInServer& server_;
    std::string vehicle_;
    std::map<uint32_t, Transfer> transfers_;                   // by the number of the region or the route
    std::map<uint8_t, std::vector<std::string>> listEntries_;  // by the type of their entries
    std::multimap<uint32_t, Answer> answers_;                  // by the tick count at which they leave
};
