// The commands that put a text on a unit's display. Texts go out in display order; the message number is written when
// a command is sent.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "model/unit_message.h"

constexpr size_t kDisplayLineLength = 37;
constexpr size_t kShortMessageLines = 3;
constexpr size_t kLongMessageLines = 30;
constexpr size_t kOneLineTextLength = 30;  // also that of a distress text

constexpr size_t kMostListLines = 31;  // what the count in a long text can say

// How the unit presents a text.
struct DisplayBlock {
    uint8_t mode;
    std::array<uint16_t, 4> values;
};
constexpr DisplayBlock kUsualDisplayBlock = {20, {4000, 50, 1000, 50}};

// The text as the display will show it: broken at its line ends, and at blanks so that no line is longer than `width`.
std::vector<std::string> BreakIntoLines(const std::string& text, size_t width);

// False, and the operator is told, when the driver would get only a part of the text.
bool FitsInMessage(const std::string& text, size_t most);

// Lines and characters beyond the limits above are dropped.
UnitMessage BuildShortTextMessage(const std::vector<std::string>& lines);
UnitMessage BuildLongTextMessage(const std::vector<std::string>& lines);
UnitMessage BuildListMessage(const std::vector<std::string>& lines, const DisplayBlock& display);
UnitMessage BuildOneLineMessage(const std::string& text, const DisplayBlock& display = kUsualDisplayBlock);
UnitMessage BuildEmergencyMessage(const std::string& text);

// For all units of a trunked-radio group at once; it has no number.
UnitMessage BuildRadioGroupText(const std::string& text);

// Gives the message the next number.
UnitMessage Numbered(UnitMessage message);

// What the unit acknowledges it with.
UnitMessage AckOfText(const UnitMessage& numbered);

// Numbers a short, long or one-line text and queues it until the unit acknowledges that number. With `confirm` the
// operator is told when it does.
void QueueTextMessage(int track, const UnitMessage& message, bool confirm = true);
