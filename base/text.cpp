// Texts of code page 1255: display order, letter case and fixed fields.
#include "base/text.h"

#include <fribidi.h>

#include <cstring>
#include <vector>

namespace {

char Lower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}
char Upper(char c) {
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}
// An object, so that the searches inline it.
constexpr auto SameLetter = [](char a, char b) { return Lower(a) == Lower(b); };

// A character that the bidirectional algorithm treats like this byte.
FriBidiChar ToUnicode(uint8_t byte) {
    constexpr FriBidiChar kAlef = 0x05D0, kFirstPoint = 0x05B0, kLeftToRightMark = 0x200E, kRightToLeftMark = 0x200F;
    if (byte >= 0xE0 && byte <= 0xFA) return kAlef + (byte - 0xE0);
    if (byte >= 0xC0 && byte <= 0xD3) return kFirstPoint + (byte - 0xC0);
    if (byte >= 0xD4 && byte <= 0xD8) return kAlef;  // ligatures, geresh and gershayim
    if (byte == 0xFD) return kLeftToRightMark;
    if (byte == 0xFE) return kRightToLeftMark;
    return byte < 0x80 || byte == 0xA4 || byte == 0xB0 ? byte : '!';
}

}  // namespace

bool HasHebrewLetter(std::string_view text) {
    return std::any_of(text.begin(), text.end(), IsHebrewLetter);
}

std::string ConvertToDisplayOrder(std::string_view text) {
    std::string shown(text);
    if (!HasHebrewLetter(text)) return shown;

    std::vector<FriBidiChar> logical(text.size()), visual(text.size());
    std::vector<FriBidiStrIndex> source(text.size());
    std::transform(text.begin(), text.end(), logical.begin(), ToUnicode);
    FriBidiParType direction = FRIBIDI_PAR_RTL;
    const auto length = static_cast<FriBidiStrIndex>(text.size());
    if (!fribidi_log2vis(logical.data(), length, &direction, visual.data(), nullptr, source.data(), nullptr))
        return shown;

    for (size_t i = 0; i < text.size(); ++i) {
        const bool mirrored = visual[i] != logical[source[i]] && visual[i] < 0x80;  // a bracket that changed sides
        shown[i] = mirrored ? static_cast<char>(visual[i]) : text[source[i]];
    }
    return shown;
}

void ConvertFieldToDisplayOrder(void* field, std::string_view text, size_t length) {
    text = text.substr(0, std::min(text.find('\0'), length));
    if (text.empty()) return;
    std::string shown = ConvertToDisplayOrder(text);
    shown.resize(length);
    std::memcpy(field, shown.data(), length);
}

std::string ToUpperCase(std::string_view text) {
    std::string upper(text);
    std::transform(upper.begin(), upper.end(), upper.begin(), Upper);
    return upper;
}

std::string ToLowerCase(std::string_view text) {
    std::string lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), Lower);
    return lower;
}

int CompareNoCase(std::string_view a, std::string_view b) {
    const auto [inA, inB] = std::mismatch(a.begin(), a.end(), b.begin(), b.end(), SameLetter);
    if (inA == a.end() || inB == b.end()) return (inA != a.end()) - (inB != b.end());
    return uint8_t(Lower(*inA)) - uint8_t(Lower(*inB));
}

bool EqualsNoCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return EqualsNoCase(text.substr(0, start.size()), start);
}

size_t FindTextNoCase(std::string_view text, std::string_view pattern) {
    const auto found = std::search(text.begin(), text.end(), pattern.begin(), pattern.end(), SameLetter);
    return found == text.end() && !pattern.empty() ? text.npos : found - text.begin();
}

std::string Trimmed(std::string_view text) {
    constexpr const char* kBlanks = " \t\r\n";
    const size_t first = text.find_first_not_of(kBlanks);
    return first == text.npos ? "" : std::string(text.substr(first, text.find_last_not_of(kBlanks) + 1 - first));
}

std::string FieldText(const void* field, size_t size) {
    const char* text = static_cast<const char*>(field);
    return {text, strnlen(text, size)};
}

void SetFieldText(void* field, size_t size, std::string_view text) {
    std::string filled(text.substr(0, size - 1));
    filled.resize(size);
    std::memcpy(field, filled.data(), size);
}
