// Builds the bytes of a file or packet, little-endian; the counterpart of ByteReader. Calls can be chained.
#pragma once

#include <vector>

#include "base/byte_reader.h"

struct ByteWriter {
    std::vector<uint8_t> bytes;

    size_t Size() const { return bytes.size(); }

    // Each takes the low bytes of any integer, signed or not.
    ByteWriter& U8(uint64_t value) { return Unsigned(value, 1); }
    ByteWriter& U16(uint64_t value) { return Unsigned(value, 2); }
    ByteWriter& U24(uint64_t value) { return Unsigned(value, 3); }
    ByteWriter& U32(uint64_t value) { return Unsigned(value, 4); }
    ByteWriter& F32(float value) { return U32(std::bit_cast<uint32_t>(value)); }
    ByteWriter& F64(double value) { return Unsigned(std::bit_cast<uint64_t>(value), 8); }
    ByteWriter& Unsigned(uint64_t value, size_t width) {
        for (; width > 0; --width, value >>= 8) bytes.push_back(static_cast<uint8_t>(value));
        return *this;
    }

    ByteWriter& Bytes(ByteSpan more) {
        for (uint8_t byte : more) bytes.push_back(byte);
        return *this;
    }
    ByteWriter& Bytes(std::string_view text) { return Bytes(AsBytes(text)); }
    ByteWriter& Zeros(size_t count) { return Unsigned(0, count); }

    // A text field of fixed width, cut so that at least one NUL ends it.
    ByteWriter& Text(std::string_view text, size_t width) {
        text = text.substr(0, width - 1);
        return Bytes(text).Zeros(width - text.size());
    }
    ByteWriter& CString(std::string_view text) { return Bytes(text).U8(0); }
};
