// What the lines to the database clients are made of.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/scan.h"

// Ends the text with CR LF. Line ends and zero bytes inside it become blanks, so that no name or text from outside
// can forge a line of its own.
std::string AsDbLine(std::string text);

template <class... Arguments>
std::string DbLine(std::string_view format, const Arguments&... arguments) {
    return AsDbLine(Format(format, arguments...));
}

// Two fields, "DDMMSS.ss,DDDMMSS.ss", each with a zero or a minus sign in front.
std::string DbPosition(int32_t latitude, int32_t longitude);

// "MMDDYYhhmmss" of the time as it is stored. The clock stands in for one that is negative as a signed number.
std::string DbTime(uint32_t time);

// "DDMMYYhhmmss" of this computer's clock: the day first.
std::string DbLocalClock();

// The first track of exactly this name, whatever its kind, or the first that is no history track; -1 for none.
enum class TrackKinds { All, Live };
int FindTrackForClient(std::string_view name, TrackKinds kinds);
