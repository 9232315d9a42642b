// Where every message of a unit arrives, whatever carried it, and is routed by its type and length.
#pragma once

#include <string>
#include <string_view>

#include "model/unit_message.h"

// Finds the track (`track` is negative when the carrier does not know it), brings it on line, writes the log line,
// offers the message to the plug-ins and calls the handler of its row.
void DispatchUnitMessage(int port, UnitMessageView message, int track);

// Gets a valid track and a message of a length that its row takes, never shorter than the head.
using UnitMessageHandler = void (*)(int port, const UnitMessageView& message, int track);

// Some rows count only at times, and then go before the plain row of the same length.
enum class RowCondition { Always, OnMap27Port, EngineConfigAwaited, MicroBurstWindowOpen };

// Gives a handler to the row of unitcomm/messages/message_table.cpp that takes this type and length. The row keeps all
// its lengths, its log word and its notice to the operator. A row without a handler only logs.
void SetUnitMessageHandler(uint8_t type, size_t length, UnitMessageHandler handler,
                           RowCondition condition = RowCondition::Always);

// The same for what opens or fills a window. Units answer other stations too, and all their answers arrive here: the
// handler gets only those to our questions.
void SetAnswerHandler(uint8_t type, size_t length, UnitMessageHandler handler);

struct GivenUpCommand {
    int track;
    UnitMessage message;
};

// What happens on the links that the folders above act on.
struct UnitListener {
    // Every message, before its handler and whether it has one here or not: it may be an alarm. Track -1: the sender is
    // not set up.
    void (*heard)(int port, const UnitMessageView& message, int track,
                  const std::string& sender) = [](int, const auto&, int, const auto&) {};
    // The queued commands that have run out of retries in one pass.
    void (*unacknowledged)(const std::vector<GivenUpCommand>&) = [](const auto&) {};
    // An SMS, as the modem gave it.
    void (*shortMessage)(int port, std::string_view line) = [](int, std::string_view) {};
};
inline UnitListener gUnitListener;

// The number of the last line in the traffic log.
inline uint16_t gLoggedMessageCount = 0;

// Tells the operator that a unit is not set up, once in half a minute on each port: it reports every second, and would
// cover all other notes.
void ComplainOfStranger(int port, const std::string& sender);

// While set, history positions are not taken and history requests not repeated. Set when a unit is released; cleared
// by a hello, a live position and the start of a fetch.
inline bool gHistoryFetchHeld = false;
