// What plug-ins say about the state of vehicles, here or at another operator's, and what they are told of it. Nothing
// goes to the gateway from here.
#pragma once

#include <string>
#include <string_view>

inline constexpr std::string_view kManualStatusWord = "Manual_Status:", kStatusColoursWord = "StatusColors:";

// "Manual_Status:<track>,<status>" anywhere in the text. Returns the track, or -1.
int TakeManualStatus(const std::string& text);

// "StatusColors:" and ten numbers; an empty field keeps its colour. False for any other count.
bool TakeStatusColours(const std::string& text);

// "<track>,<status>,<line>,<trip text>,<trip number>,<from>,<to>", where an empty field keeps its value and the last
// two are the numbers of alert regions. Returns the track, or -1.
int TakeTripStatus(std::string_view fields);

// The trip of a track as the operators tell each other: "<status>,<line>,<trip text>,<trip number>,<route>".
std::string TripStatusMessage(int track);
void TakeTripStatusMessage(int track, const std::string& message);
