// Frames to message bodies and back.
#include "unitcomm/messages/frame_codec.h"

namespace {

constexpr uint8_t kStart = 0xFF;
constexpr uint8_t kEnd = 0xFE;
constexpr uint8_t kEscape = 0xFD;
constexpr uint8_t kRun = 0xFC;

constexpr size_t kShortestRun = 3;
constexpr size_t kLongestRun = 255;

// A byte that no encoder writes after the escape stands for itself.
uint8_t Unescaped(uint8_t byte) {
    return byte >= '0' && byte <= '3' ? uint8_t(kStart - (byte - '0')) : byte;
}

void AppendEscapedFrameByte(std::string& frame, uint8_t byte, uint8_t lowestMarker = kRun) {
    if (byte >= lowestMarker)
        frame += {char(kEscape), char('0' + (kStart - byte))};
    else
        frame += char(byte);
}

}  // namespace

FrameDecoder::Result FrameDecoder::Decode(std::string_view& input) {
    if (!open_ && !input.empty() && uint8_t(input[0]) != kStart) {
        input.remove_prefix(std::min(input.find(char(kStart)), input.size()));
        return Result::Garbage;
    }
    while (!input.empty()) {
        uint8_t byte = uint8_t(input[0]);
        input.remove_prefix(1);
        if (byte < kRun) {
            if (escaped_) byte = Unescaped(byte);
            escaped_ = false;
            if (repeat_ == 0) {
                repeat_ = byte;
            } else if (length_ + repeat_ > kLongestFrameBody) {
                open_ = false;
                return Result::Garbage;
            } else if (repeat_ == 1) {
                body_[length_++] = byte;
            } else {
                std::fill_n(&body_[length_], repeat_, byte);
                length_ += repeat_;
                repeat_ = 1;
            }
        } else if (byte == kStart) {
            open_ = true;
            escaped_ = false;
            length_ = 0;
            repeat_ = 1;
        } else if (byte == kEnd) {
            open_ = false;
            return length_ > 0 ? Result::Frame : Result::Garbage;
        } else if (byte == kEscape) {
            escaped_ = true;
        } else {
            repeat_ = 0;
        }
    }
    return Result::NeedMore;
}

std::string EncodeUnitFrame(UnitMessageView message, UnitMessageView header) {
    std::string frame(1, char(kStart));
    for (const uint8_t byte : header) AppendEscapedFrameByte(frame, byte);
    for (size_t at = 0; at < message.size();) {
        const uint8_t value = message.u8(at);
        const std::string_view ahead = message.bytes(at, kLongestRun);
        const size_t run = std::min(ahead.find_first_not_of(char(value)), ahead.size());
        if (run >= kShortestRun) {
            frame += char(kRun);
            AppendEscapedFrameByte(frame, uint8_t(run));
        }
        AppendEscapedFrameByte(frame, value);
        at += run >= kShortestRun ? run : 1;
    }
    return frame + char(kEnd);
}

std::string EncodeUnitFrameWithoutRuns(UnitMessageView message) {
    std::string frame(1, char(kStart));
    for (const uint8_t byte : message) AppendEscapedFrameByte(frame, byte, kEscape);
    return frame + char(kEnd);
}
