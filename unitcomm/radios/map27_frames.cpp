// Builds and takes apart the frames of a MAP27 link.
#include "unitcomm/radios/map27_frames.h"

#include <cstdint>

namespace {

constexpr char kSyn = 0x16, kDle = 0x10, kStx = 0x02, kEtx = 0x03;
constexpr size_t kLongestPayload = 590;

// Over the payload and DLE ETX; low byte first.
std::string CheckValue(std::string_view payload) {
    uint16_t crc = 0xFFFF;
    for (const char byte : std::string(payload) + kDle + kEtx) {
        crc ^= uint8_t(byte);
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xA001 : 0);
    }
    return {char(~crc), char(~crc >> 8)};
}

}  // namespace

std::string EncodeMap27Frame(std::string_view payload) {
    std::string frame{kSyn, kDle, kStx};
    for (const char byte : payload) frame.append(byte == kDle ? 2 : 1, byte);
    return frame + kDle + kEtx + CheckValue(payload);
}

std::optional<std::string> Map27FrameDecoder::Take(char byte) {
    const State restart = byte == kSyn ? Dle : Syn;
    const auto store = [&] {
        payload_ += byte;
        return payload_.size() < kLongestPayload ? Payload : Syn;
    };
    switch (state_) {
        case Syn: state_ = restart; break;
        case Dle: state_ = byte == kDle ? Stx : restart; break;
        case Stx:
            state_ = byte == kStx ? Payload : restart;
            payload_.clear();
            break;
        case Payload: state_ = byte == kDle ? AfterDle : store(); break;
        case AfterDle:
            if (byte == kStx && payload_.ends_with(kSyn)) {  // a frame was cut short, and this is the next
                payload_.clear();
                state_ = Payload;
            } else {
                state_ = byte == kDle ? store() : byte == kEtx ? CheckLow : restart;
            }
            break;
        case CheckLow:
            checkLow_ = byte;
            state_ = CheckHigh;
            break;
        case CheckHigh:
            state_ = Syn;
            if (CheckValue(payload_) == std::string{checkLow_, byte}) return payload_;
    }
    return {};
}
