// The frames of a MAP27 link: SYN DLE STX, the payload with every DLE doubled, DLE ETX, a CRC-16.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string EncodeMap27Frame(std::string_view payload);

class Map27FrameDecoder {
public:
    // The payload, when this byte completes a frame whose check value is right.
    std::optional<std::string> Take(char byte);

private:
    enum State { Syn, Dle, Stx, Payload, AfterDle, CheckLow, CheckHigh };

    State state_ = Syn;
    std::string payload_;
    char checkLow_ = 0;
};
