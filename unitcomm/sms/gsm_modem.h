// Short messages through a GSM modem.
#pragma once

#include <string>

#include "unitcomm/messages/unit_message.h"

// These queue the message for the first GSM modem, unless it waits there already. Nothing happens without such a modem,
// for a number without digits, or for more than 160 characters or 140 bytes.
void SendSmsText(std::string_view number, std::string_view text);
void SendSmsBinary(std::string_view number, UnitMessageView data);
