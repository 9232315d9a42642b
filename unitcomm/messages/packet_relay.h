// Texts for the terminal in a vehicle, queued as packet relay messages.
#pragma once

#include <cstdint>
#include <string_view>

constexpr size_t kLongestShortRelayText = 255;

// The short form up to 255 bytes, above that the long one. False, and nothing is queued, above 511 bytes.
bool QueuePacketRelayText(int track, std::string_view text);
// The sub-types of the texts that name a bus its trip and offer it its next run. They are repeated for ten minutes.
constexpr uint8_t kRunIdText = 201, kAssignmentText = 230;

// Always the long form.
bool QueuePacketRelayMessage(int track, uint8_t subType, std::string_view text, bool flag);
