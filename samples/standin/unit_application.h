// How a unit takes a new application: an offer, then pages in their order.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct UnitApplication {
    uint32_t identifier = 0;
    std::string bytes;  // as far as they have come
};

// Empty for any other command.
std::string AnswerDownloadCommand(std::string_view command, UnitApplication& application);
