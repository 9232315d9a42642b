// The scanf half of base/scan.h.
#include "base/scan.h"

#include <algorithm>
#include <bitset>
#include <charconv>

namespace {

using ByteSet = std::bitset<256>;

struct Conversion {
    bool stored = true;
    size_t width = 0;  // 0 = any
    bool isShort = false;
    char letter = 0;
    ByteSet set;  // of "%[...]"
};

bool IsBlank(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

void SkipBlanks(std::string_view& text) {
    while (!text.empty() && IsBlank(text[0])) text.remove_prefix(1);
}

bool TakeCharacter(std::string_view& text, char c) {
    if (!text.starts_with(c)) return false;
    text.remove_prefix(1);
    return true;
}

// Takes what follows "%[" off the format.
ByteSet TakeSet(std::string_view& format) {
    const bool inverted = TakeCharacter(format, '^');
    const std::string_view members = format.substr(0, format.find(']', 1));
    format.remove_prefix(std::min(members.size() + 1, format.size()));
    ByteSet set;
    for (size_t i = 0; i < members.size(); ++i) {
        const bool isRange = members[i] == '-' && i > 0 && i + 1 < members.size();
        const uint8_t last = members[isRange ? i + 1 : i];
        for (unsigned c = uint8_t(members[isRange ? i - 1 : i]); c <= last; ++c) set[c] = true;
    }
    return inverted ? ~set : set;
}

// Takes what follows a '%' off the format.
Conversion TakeConversion(std::string_view& format) {
    Conversion conversion;
    conversion.stored = !TakeCharacter(format, '*');
    while (!format.empty() && !conversion.letter) {
        const char c = format[0];
        format.remove_prefix(1);
        if (c >= '0' && c <= '9')
            conversion.width = conversion.width * 10 + (c - '0');
        else if (c == 'h')
            conversion.isShort = true;
        else if (c != 'l' && c != 'L' && c != 'F')
            conversion.letter = c;
    }
    if (conversion.letter == '[') conversion.set = TakeSet(format);
    return conversion;
}

// Targets may be fields of packed records, hence memcpy.
void StoreReal(const ScanTarget& target, double value);

void StoreInteger(const ScanTarget& target, int64_t value) {
    if (target.kind == ScanTarget::Integer)
        std::memcpy(target.place, &value, target.size);
    else if (target.kind == ScanTarget::Real)
        StoreReal(target, static_cast<double>(value));
}

void StoreReal(const ScanTarget& target, double value) {
    if (target.kind != ScanTarget::Real)
        return StoreInteger(target, static_cast<int64_t>(std::clamp(value, -9e18, 9e18)));
    const float single = static_cast<float>(std::clamp(value, -3e38, 3e38));
    if (target.size == sizeof single)
        std::memcpy(target.place, &single, sizeof single);
    else
        std::memcpy(target.place, &value, sizeof value);
}

void StoreText(const ScanTarget& target, std::string_view text) {
    if (target.kind == ScanTarget::String) {
        *static_cast<std::string*>(target.place) = text;
    } else if (target.kind == ScanTarget::Characters) {
        char* field = static_cast<char*>(target.place);
        field[text.copy(field, target.size - 1)] = '\0';
    } else {
        StoreInteger(target, uint8_t(text[0]));
    }
}

int DigitValue(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    const char lower = static_cast<char>(c | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : 16;
}

// Each reader returns how many characters of the field it used, 0 when they are not of its kind.
size_t ReadInteger(std::string_view field, const Conversion& conversion, const ScanTarget* target) {
    const int base = conversion.letter == 'x' || conversion.letter == 'X' ? 16 : 10;
    size_t used = field.starts_with('-') || field.starts_with('+') ? 1 : 0;
    const std::string_view prefix = field.substr(used, 3);
    if (base == 16 && prefix.size() == 3 && prefix[0] == '0' && (prefix[1] | 0x20) == 'x' && DigitValue(prefix[2]) < 16)
        used += 2;

    const size_t firstDigit = used;
    uint64_t magnitude = 0;
    for (; used < field.size() && DigitValue(field[used]) < base; ++used)
        magnitude = magnitude * base + DigitValue(field[used]);
    if (used == firstDigit) return 0;

    int64_t value = static_cast<int64_t>(field[0] == '-' ? 0 - magnitude : magnitude);
    if (conversion.isShort) value = conversion.letter == 'd' ? int64_t{int16_t(value)} : int64_t{uint16_t(value)};
    if (target) StoreInteger(*target, value);
    return used;
}

size_t ReadReal(std::string_view field, const ScanTarget* target) {
    const size_t start = field.starts_with('-') || field.starts_with('+') ? 1 : 0;
    if (start == field.size() || (field[start] != '.' && DigitValue(field[start]) > 9)) return 0;
    double magnitude = 0;
    const auto [end, error] = std::from_chars(field.data() + start, field.data() + field.size(), magnitude);
    if (error != std::errc()) return 0;
    if (target) StoreReal(*target, field[0] == '-' ? -magnitude : magnitude);
    return end - field.data();
}

size_t ReadText(std::string_view field, const Conversion& conversion, const ScanTarget* target) {
    size_t used = 0;
    if (conversion.letter == 'c')
        used = conversion.width ? field.size() : std::min<size_t>(field.size(), 1);
    else if (conversion.letter == 's')
        used = std::find_if(field.begin(), field.end(), IsBlank) - field.begin();
    else
        while (used < field.size() && conversion.set[uint8_t(field[used])]) ++used;
    if (used && target) StoreText(*target, field.substr(0, used));
    return used;
}

bool TakeField(std::string_view& text, const Conversion& conversion, const ScanTarget* target) {
    const char letter = conversion.letter;
    if (letter != 'c' && letter != '[') SkipBlanks(text);
    const std::string_view field = text.substr(0, conversion.width ? conversion.width : text.npos);
    size_t used = 0;
    if (letter == 'd' || letter == 'i' || letter == 'u' || letter == 'x' || letter == 'X')
        used = ReadInteger(field, conversion, target);
    else if (letter == 'f' || letter == 'e' || letter == 'g')
        used = ReadReal(field, target);
    else if (letter == 'c' || letter == 's' || letter == '[')
        used = ReadText(field, conversion, target);
    else if (letter == '%')
        used = field.starts_with('%');
    text.remove_prefix(used);
    return used > 0;
}

}  // namespace

int ScanList(std::string_view whole, std::string_view format, std::initializer_list<ScanTarget> targets) {
    std::string_view text = whole;
    const ScanTarget* next = targets.begin();
    int filled = 0;
    while (!format.empty()) {
        const char c = format[0];
        format.remove_prefix(1);
        if (IsBlank(c)) {
            SkipBlanks(text);
            continue;
        }
        if (c != '%') {
            if (!TakeCharacter(text, c)) break;
            continue;
        }
        const Conversion conversion = TakeConversion(format);
        const bool stored = conversion.stored && conversion.letter != '%';
        if (stored && next == targets.end()) break;
        const ScanTarget* target = stored ? next++ : nullptr;
        if (conversion.letter == 'n') {
            if (target) StoreInteger(*target, static_cast<int64_t>(whole.size() - text.size()));
        } else if (TakeField(text, conversion, target)) {
            filled += stored;
        } else {
            break;
        }
    }
    return filled;
}

std::vector<std::string> SplitFields(std::string_view text, char delimiter, size_t limit) {
    std::vector<std::string> fields;
    while (fields.size() < limit) {
        const size_t end = text.find(delimiter);
        fields.emplace_back(text.substr(0, end));
        if (end == text.npos) break;
        text.remove_prefix(end + 1);
    }
    return fields;
}
