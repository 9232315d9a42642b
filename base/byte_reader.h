// The one reader for bytes that come from outside (files, units, clients, the server).
// Numbers are little-endian. Past the end every read gives zeros or nothing, and Ok() turns false for good.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>

using ByteSpan = std::span<const uint8_t>;

inline ByteSpan AsBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

inline std::string_view AsText(ByteSpan bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// The text at `offset`, up to its NUL, `limit` bytes or the end of the bytes; empty when the offset lies outside.
inline std::string_view TextAt(ByteSpan bytes, size_t offset, size_t limit = SIZE_MAX) {
    if (offset >= bytes.size()) return {};
    const std::string_view text = AsText(bytes).substr(offset, limit);
    return {text.begin(), std::ranges::find(text, '\0')};
}

// Does not own the bytes: they must outlive the reader.
class ByteReader {
public:
    ByteReader() = default;
    explicit ByteReader(ByteSpan bytes, size_t position = 0) : bytes_(bytes) { Seek(position); }
    explicit ByteReader(std::string_view text, size_t position = 0) : ByteReader(AsBytes(text), position) {}

    bool Ok() const { return ok_; }
    bool AtEnd() const { return position_ == bytes_.size(); }
    size_t Size() const { return bytes_.size(); }
    size_t Position() const { return position_; }
    size_t Remaining() const { return bytes_.size() - position_; }

    ByteReader& Seek(size_t position) {
        if (position > bytes_.size()) ok_ = false;
        position_ = std::min(position, bytes_.size());
        return *this;
    }
    ByteReader& Skip(size_t count) {
        Bytes(count);
        return *this;
    }

    uint8_t U8() { return static_cast<uint8_t>(Unsigned(1)); }
    uint16_t U16() { return static_cast<uint16_t>(Unsigned(2)); }
    uint32_t U24() { return static_cast<uint32_t>(Unsigned(3)); }
    uint32_t U32() { return static_cast<uint32_t>(Unsigned(4)); }
    int8_t I8() { return static_cast<int8_t>(U8()); }
    int16_t I16() { return static_cast<int16_t>(U16()); }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    float F32() { return std::bit_cast<float>(U32()); }
    double F64() { return std::bit_cast<double>(Unsigned(8)); }

    // A number of 1 to 8 bytes.
    uint64_t Unsigned(size_t width) {
        static_assert(std::endian::native == std::endian::little);
        uint64_t value = 0;
        if (const ByteSpan bytes = Bytes(width); !bytes.empty())
            std::memcpy(&value, bytes.data(), std::min(width, sizeof value));
        return value;
    }
    uint64_t BigEndian(size_t width) {
        uint64_t value = 0;
        for (uint8_t byte : Bytes(width)) value = value << 8 | byte;
        return value;
    }

    // Exactly `count` bytes, or none.
    ByteSpan Bytes(size_t count) {
        if (count > Remaining()) {
            ok_ = false;
            position_ = bytes_.size();
            return {};
        }
        position_ += count;
        return bytes_.subspan(position_ - count, count);
    }
    ByteSpan Rest() { return Bytes(Remaining()); }

    // A text field of fixed width: all of it is passed, the text ends at its first NUL.
    std::string Text(size_t width) { return std::string(TextAt(Bytes(width), 0)); }

    // A text that ends in a NUL. Without one it gives the rest, and Ok() turns false.
    std::string CString() {
        const std::string_view text = TextAt(bytes_, position_);
        Skip(text.size() + 1);
        return std::string(text);
    }

private:
    ByteSpan bytes_;
    size_t position_ = 0;
    bool ok_ = true;
};

// The text of a field, cut to what the field could hold with a terminator.
inline std::string ReadField(ByteReader& reader, size_t width) {
    return std::string(TextAt(reader.Bytes(width), 0, width - 1));
}
