// The bytes of a message to or from a unit: a checked reader, and the helpers that build commands.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "model/unit_message_types.h"

// Byte 0 is the type, bytes 1 to 9 the unit command prefix, the fields follow, little-endian.
using UnitMessage = std::vector<uint8_t>;
constexpr size_t kUnitMessageHead = 10;

// Looks at bytes that somebody else keeps. A field that does not lie wholly inside them reads as 0.
class UnitMessageView {
public:
    UnitMessageView() = default;
    UnitMessageView(const void* data, size_t size) : bytes_(static_cast<const char*>(data), size) {}
    UnitMessageView(const UnitMessage& message) : UnitMessageView(message.data(), message.size()) {}
    UnitMessageView(std::string_view bytes) : bytes_(bytes) {}
    UnitMessageView(const std::string& bytes) : bytes_(bytes) {}

    size_t size() const { return bytes_.size(); }
    bool empty() const { return bytes_.empty(); }
    const uint8_t* data() const { return reinterpret_cast<const uint8_t*>(bytes_.data()); }
    const uint8_t* begin() const { return data(); }
    const uint8_t* end() const { return data() + size(); }
    UnitMessage copy() const { return UnitMessage(begin(), end()); }
    bool operator==(const UnitMessageView&) const = default;

    uint8_t type() const { return u8(0); }
    uint8_t u8(size_t offset) const { return field<uint8_t>(offset); }
    int8_t i8(size_t offset) const { return field<int8_t>(offset); }
    uint16_t u16(size_t offset) const { return field<uint16_t>(offset); }
    int16_t i16(size_t offset) const { return field<int16_t>(offset); }
    uint32_t u32(size_t offset) const { return field<uint32_t>(offset); }
    int32_t i32(size_t offset) const { return field<int32_t>(offset); }
    float f32(size_t offset) const { return field<float>(offset); }
    double f64(size_t offset) const { return field<double>(offset); }

    // As many of these bytes as there are.
    std::string_view bytes(size_t offset = 0, size_t count = std::string_view::npos) const {
        return bytes_.substr(std::min(offset, size()), count);
    }
    // The text in a field of that width. Control bytes become blanks, so that it cannot forge a line anywhere.
    std::string text(size_t offset, size_t width) const {
        const std::string_view room = bytes(offset, width);
        std::string result(room.substr(0, room.find('\0')));
        for (char& letter : result)
            if (uint8_t(letter) < ' ') letter = ' ';
        return result;
    }

private:
    template <class Value>
    Value field(size_t offset) const {
        Value value{};
        if (offset <= size() && sizeof value <= size() - offset) std::memcpy(&value, data() + offset, sizeof value);
        return value;
    }

    std::string_view bytes_;
};

// The text by which a unit is addressed in bytes 1 to 9. It is empty for every unit: all acknowledgement patterns
// rely on those nine zero bytes.
inline std::string GetUnitCommandPrefix(int /*track*/) {
    return {};
}

// A command of that type: the head, and zeros up to the length.
inline UnitMessage BlankUnitMessage(uint8_t type, size_t length = kUnitMessageHead) {
    UnitMessage message(std::max<size_t>(length, 1));
    message[0] = type;
    return message;
}

// The answer that a queued command waits for: that type, then zeros.
inline UnitMessage AckPattern(uint8_t type, size_t length = kUnitMessageHead) {
    return BlankUnitMessage(type, length);
}

// Writes bytes into a message, as many as fit.
inline void PutBytes(UnitMessage& message, size_t offset, std::string_view bytes) {
    if (offset < message.size())
        std::copy_n(bytes.begin(), std::min(bytes.size(), message.size() - offset), message.data() + offset);
}

// Writes a number in the width that the caller names: PutField<uint16_t>(message, 12, count).
template <class Value>
void PutField(UnitMessage& message, size_t offset, std::type_identity_t<Value> value) {
    PutBytes(message, offset, {reinterpret_cast<const char*>(&value), sizeof value});
}
