// Bytes as pairs of hexadecimal digits, the way radios and modems that carry only text take them.
#pragma once

#include <charconv>
#include <optional>

#include "model/unit_message.h"

// In lower case.
inline std::string HexDigits(UnitMessageView bytes) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string digits;
    for (const uint8_t byte : bytes) digits += {kDigits[byte >> 4], kDigits[byte & 15]};
    return digits;
}

// Nothing when a pair is not hexadecimal; a last single digit is ignored.
inline std::optional<UnitMessage> FromHexDigits(std::string_view digits) {
    UnitMessage bytes(digits.size() / 2);
    const char* pair = digits.data();
    for (uint8_t& byte : bytes) {
        if (std::from_chars(pair, pair + 2, byte, 16).ptr != pair + 2) return {};
        pair += 2;
    }
    return bytes;
}
