// Short messages in the PDU form of GSM 03.40.
#pragma once

#include <optional>

#include "model/unit_message.h"

// What one message holds of such a text: 160 characters, or 70 as soon as the alphabet of GSM lacks one of them.
size_t LongestSmsText(std::string_view text);

// SMS-SUBMIT, without the field of the centre. Nothing for a number without digits, or more than fits.
std::optional<UnitMessage> TextSmsPdu(std::string_view number, std::string_view text);
// Only some modems take 8-bit data; for the others the bytes pass as packed characters.
std::optional<UnitMessage> BinarySmsPdu(std::string_view number, UnitMessageView data, bool eightBitCoding);

// The field that goes before it, in hexadecimal digits; without a number the modem uses the centre of its card.
std::string SmsCentreField(std::string_view digits);

struct ReceivedSms {
    std::string sender;
    UnitMessage data;
    std::string text;  // the same as characters
};
// A line of hexadecimal digits with an SMS-DELIVER, with or without the field of the centre before it.
std::optional<ReceivedSms> DecodeSmsLine(std::string_view line);
