// Compares street names by a table of weights, as the map files are sorted.
#include "mapengine/name_order.h"

#include <array>
#include <cstdint>
#include <string>

#include "base/text.h"

namespace {

constexpr bool IsCapital(uint8_t c) {
    return c >= 'A' && c <= 'Z';
}
constexpr uint8_t Capital(uint8_t c) {
    return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c;
}
constexpr bool IsHebrewPoint(uint8_t c) {
    return c >= 0xC0 && c <= 0xD2;
}
constexpr bool JoinsWords(uint8_t c) {
    return c == '-' || c == '\'';
}

// 0 for a byte that does not count.
constexpr std::array<uint16_t, 256> kWeights = [] {
    std::array<uint16_t, 256> weights{};
    for (int byte = 1; byte < 256; ++byte) {
        const uint8_t c = Capital(byte);
        const int group = c >= 0xE0 && c <= 0xFA ? 3 : IsCapital(c) ? 2 : c >= '0' && c <= '9' ? 1 : 0;
        if (!IsHebrewPoint(c) && !JoinsWords(c)) weights[byte] = group * 256 + c;
    }
    return weights;
}();

// Takes the next byte that counts off the front; 0 at the end.
int NextWeight(std::string_view& text) {
    int weight = 0;
    for (; weight == 0 && !text.empty(); text.remove_prefix(1)) weight = kWeights[uint8_t(text.front())];
    return weight;
}

int Sign(int difference) {
    return (difference > 0) - (difference < 0);
}

int CompareWeights(std::string_view a, std::string_view b, bool startIsEnough) {
    for (;;) {
        const int first = NextWeight(a), second = NextWeight(b);
        if (second == 0 && (first == 0 || startIsEnough)) return 0;
        if (first != second) return Sign(first - second);
    }
}

// Each hyphen and apostrophe with the number of letters before it.
std::string JoinerKey(std::string_view text) {
    std::string key;
    char letters = 0;
    for (uint8_t c : text) {
        if (JoinsWords(c)) key += {letters, char(c)};
        if (kWeights[c] != 0) ++letters;
    }
    return key;
}

}  // namespace

int CompareNamesNoCase(std::string_view a, std::string_view b) {
    const int order = CompareWeights(a, b, false);
    return order != 0 ? order : Sign(JoinerKey(a).compare(JoinerKey(b)));
}

int ComparePrimaryNoCase(std::string_view a, std::string_view b) {
    return CompareWeights(a, b, true);
}

int CompareFirstLetterCapitalsFirst(std::string_view a, std::string_view b) {
    if (const int order = CompareNamesNoCase(a.substr(0, 1), b.substr(0, 1))) return order;
    if (!a.empty() && IsCapital(a.front())) return -1;
    return !b.empty() && IsCapital(b.front()) ? 1 : 0;
}

int CompareUpperCase(std::string_view a, std::string_view b) {
    return Sign(ToUpperCase(a).compare(ToUpperCase(b)));
}
