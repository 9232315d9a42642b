// The frame around unit messages on serial lines and IP links: FF, the body, FE.
// In the body FD '0' to '3' stand for FF, FE, FD, FC, and FC count value for a run.
#pragma once

#include <array>

#include "model/unit_message.h"

constexpr size_t kLongestFrameBody = 599;

// Rebuilds the bodies from the bytes of one line, however they are cut into reads.
class FrameDecoder {
public:
    enum class Result {
        NeedMore,  // the input is used up
        Frame,     // body() is complete, and never empty
        Garbage,   // bytes outside a frame, or an empty or overlong frame, were dropped
    };

    // Takes bytes from the front of the input until there is something to tell.
    Result Decode(std::string_view& input);
    // Valid until the next call of Decode.
    UnitMessageView body() const { return {body_.data(), length_}; }

private:
    std::array<uint8_t, kLongestFrameBody> body_{};
    size_t length_ = 0;
    size_t repeat_ = 1;  // 0: the next value is the count of a run
    bool open_ = false;
    bool escaped_ = false;
};

// The frame of a message. The header of a radio modem goes before it, escaped but without runs.
std::string EncodeUnitFrame(UnitMessageView message, UnitMessageView header = {});
// The frame for IP units that know no runs; FC stands as itself.
std::string EncodeUnitFrameWithoutRuns(UnitMessageView message);
