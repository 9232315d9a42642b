// Short messages through a GSM modem.
#pragma once

#include <string_view>

// Queues the message for the first GSM modem, unless it waits there already; the operator is told when it does not get
// through. Nothing happens without such a modem, for a number without digits, or for more than 160 characters.
void SendSmsText(std::string_view number, std::string_view text);
