// The routing table of the dispatcher: what a unit message of a type and length is called, and who handles it.
#pragma once

#include <array>

#include "unitcomm/messages/dispatcher.h"

// Up to three single lengths, or a range.
struct MessageLengths {
    std::array<uint16_t, 3> single{};
    size_t from = 1;
    size_t to = 0;

    bool Contains(size_t length) const {
        return (length >= from && length <= to) || std::ranges::find(single, length) != single.end();
    }
};

enum class LogLine { AfterHandler, BeforeHandler, None };

struct UnitMessageRow {
    uint8_t type;
    MessageLengths lengths;
    const char* logWord;
    const char* notice = nullptr;  // for the alarm window; "%s" is the track's name
    LogLine logLine = LogLine::AfterHandler;
    RowCondition condition = RowCondition::Always;
    UnitMessageHandler handler = nullptr;
    bool onlyOurs = false;  // see SetAnswerHandler
};

// The first row that takes this message on this port now; null when there is none. -1: no track takes it.
const UnitMessageRow* FindUnitMessageRow(int port, UnitMessageView message, int track);
