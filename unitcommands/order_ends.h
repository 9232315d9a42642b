// How an order that a unit has not obeyed, or not yet, is called, and told to the operator.
#pragma once

#include <string>
#include <vector>

#include "model/unit_message.h"
#include "unitcomm/messages/dispatcher.h"

inline constexpr char kNotAcknowledged[] = "%s has not acknowledged %s", kRefused[] = "%s has refused %s";

// That sentence about the vehicle and its order, such as "the engine lock". Empty for what the program asks by itself.
std::string OrderEndText(int track, UnitMessageView order, const char* sentence = kNotAcknowledged);

// What the operator waits for, and what he has written and not sent. It is told when he logs out, or when another user
// logs in after his lost link.
std::vector<std::string> UnfinishedWork();
std::vector<std::string> UnsentTexts();

// The unit has refused what it would have answered with this type and these bytes. Sending it again would not help, so
// the whole order ends, and the operator is told.
void EndRefused(int track, uint8_t ackType, UnitMessageView answer);

// Tells it in one note for all, and in the window from which the order was given.
void TellOrderEnds(const std::vector<GivenUpCommand>& orders, const char* sentence = kNotAcknowledged);
