// Whether the orders of an operator reach the vehicles that he gave them to, and no others.
#pragma once

#include <map>
#include <string>

#include "samples/standin/server.h"

// Looks at whatever the stand-in server passes on to the units, also when it is repeated or comes late.
class OrderWatch {
public:
    explicit OrderWatch(StandInServer& server);
    ~OrderWatch();

    // Before the order is sent. No other may hold the same words.
    void NoteOrder(const std::string& words, const std::string& vehicle);

private:
    void Check(const StandInTrack& track, std::string_view message) const;

    StandInServer& server_;
    const std::function<void(StandInTrack&, std::string_view)> obey_;
    std::map<std::string, const StandInTrack*> orders_;
};
