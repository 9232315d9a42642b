// The request for the position of an address, as database clients and plug-ins make it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// The request is "mode,map,city,street,cross street,house number,id", where fields may be empty. The answer is a line
// "$<found>,<result>,<id>" or "$A,<refused>,..."; nothing when the request has too few fields or too many.
std::optional<std::string> AnswerAddressRequest(std::string_view request, std::string_view found,
                                                std::string_view refused);
