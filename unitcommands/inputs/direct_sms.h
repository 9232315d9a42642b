// The telephones to which the warnings of units are passed on.
#pragma once

#include <string>

// Sends the text of the settings, a blank and the warning to each of their numbers, when there is an SMS modem.
void ForwardWarningBySms(const std::string& warning);
