// The keyword texts that the terminals in vehicles send, each with the fix at which it was sent.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/unit_message.h"

struct RelayText {
    int track = -1;
    std::string vehicle;  // the track's name
    std::string text;     // without control bytes
    bool raw = false;     // it is no text
    uint32_t time = 0;    // 0: there is no fix
    int32_t latitude = 0;
    int32_t longitude = 0;
    bool inOrder = true;  // the fix was not older than the track's current one
};

// Nothing for a message of another length than it tells. Track -1 has no name.
std::optional<RelayText> ReadRelayText(const UnitMessageView& message, int track);

// Runs the handler of every keyword that the text holds, in a fixed order. False when the text is to go no further.
bool RunKeywordChain(const RelayText& relay);

// What the text holds of alarms. `sender` is the name of a vehicle that has no track.
void RaiseTerminalAlarms(bool masked, const UnitMessageView& message, int track, const std::string& sender);

// All keywords.
std::vector<std::string_view> RelayKeywords();
