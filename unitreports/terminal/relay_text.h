// The keyword texts that the terminals in vehicles send, each with the fix at which it was sent.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct RelayText {
    int track = -1;
    std::string vehicle;  // the track's name
    std::string text;     // without control bytes
    uint32_t time = 0;    // 0: there is no fix
    int32_t latitude = 0;
    int32_t longitude = 0;
    bool inOrder = true;  // the fix was not older than the track's current one
};

// Runs the handler of every keyword that the text holds, in a fixed order. False when the text is to go no further.
bool RunKeywordChain(const RelayText& relay);

// All of them, in that order.
std::vector<std::string_view> RelayKeywords();
