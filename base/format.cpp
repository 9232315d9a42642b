// The printf half of base/scan.h.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "base/scan.h"

namespace {

// Formats also come from the string table; a damaged one must not ask for gigabytes.
constexpr int kWidestField = 10000;

struct Conversion {
    bool leftAligned = false;
    bool zeroPadded = false;
    char plusSign = 0;  // what stands before a number that is not negative
    int width = 0;
    int precision = -1;
    bool isShort = false;
    char letter = 0;
};

struct Arguments {
    const FormatArgument* next;
    const FormatArgument* end;

    const FormatArgument* Take() { return next == end ? nullptr : next++; }
};

int64_t WholeValue(const FormatArgument& argument) {
    if (argument.kind != FormatArgument::Real) return argument.integer;
    return std::fabs(argument.real) < 9e18 ? static_cast<int64_t>(argument.real) : 0;
}

int TakeCount(std::string_view& format, Arguments& arguments) {
    int64_t count = 0;
    if (format.starts_with('*')) {
        format.remove_prefix(1);
        if (const FormatArgument* argument = arguments.Take()) count = WholeValue(*argument);
        return static_cast<int>(std::clamp<int64_t>(count, -kWidestField, kWidestField));
    }
    for (; !format.empty() && format[0] >= '0' && format[0] <= '9'; format.remove_prefix(1))
        count = std::min<int64_t>(count * 10 + format[0] - '0', kWidestField);
    return static_cast<int>(count);
}

// Takes what follows a '%' off the format.
Conversion TakeConversion(std::string_view& format, Arguments& arguments) {
    Conversion conversion;
    for (; !format.empty(); format.remove_prefix(1)) {
        if (format[0] == '-')
            conversion.leftAligned = true;
        else if (format[0] == '0')
            conversion.zeroPadded = true;
        else if (format[0] == '+' || format[0] == ' ')
            conversion.plusSign = std::max(conversion.plusSign, format[0]);
        else
            break;
    }
    const int width = TakeCount(format, arguments);
    conversion.leftAligned |= width < 0;
    conversion.width = std::abs(width);
    if (format.starts_with('.')) {
        format.remove_prefix(1);
        conversion.precision = TakeCount(format, arguments);
    }
    while (!format.empty() && !conversion.letter) {
        const char c = format[0];
        format.remove_prefix(1);
        if (c == 'h')
            conversion.isShort = true;
        else if (c != 'l' && c != 'L' && c != 'F' && c != 'z')
            conversion.letter = c;
    }
    return conversion;
}

void AppendPadded(std::string& out, const Conversion& conversion, char sign, std::string_view body) {
    const size_t length = body.size() + (sign ? 1 : 0);
    const size_t padding = std::max<size_t>(conversion.width, length) - length;
    if (!conversion.leftAligned && !conversion.zeroPadded) out.append(padding, ' ');
    if (sign) out += sign;
    if (!conversion.leftAligned && conversion.zeroPadded) out.append(padding, '0');
    out += body;
    if (conversion.leftAligned) out.append(padding, ' ');
}

void AppendInteger(std::string& out, Conversion conversion, const FormatArgument& argument) {
    const bool isSigned = conversion.letter == 'd' || conversion.letter == 'i';
    int64_t value = WholeValue(argument);
    if (conversion.isShort)
        value = isSigned ? int64_t{int16_t(value)} : int64_t{uint16_t(value)};
    else if (argument.kind == FormatArgument::Int32)
        value = isSigned ? int64_t{int32_t(value)} : int64_t{uint32_t(value)};

    const bool negative = isSigned && value < 0;
    const uint64_t magnitude = negative ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
    const int base = conversion.letter == 'x' || conversion.letter == 'X' ? 16 : 10;
    char buffer[24];
    std::string digits(buffer, std::to_chars(buffer, buffer + sizeof buffer, magnitude, base).ptr);
    if (conversion.letter == 'X')
        for (char& digit : digits) digit = digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit;
    if (conversion.precision >= 0) {
        conversion.zeroPadded = false;
        digits.insert(0, std::max<size_t>(conversion.precision, digits.size()) - digits.size(), '0');
    }
    AppendPadded(out, conversion, negative ? '-' : isSigned ? conversion.plusSign : '\0', digits);
}

void AppendReal(std::string& out, const Conversion& conversion, const FormatArgument& argument) {
    const double value = argument.kind == FormatArgument::Real ? argument.real : static_cast<double>(argument.integer);
    const std::chars_format style = conversion.letter == 'f'   ? std::chars_format::fixed
                                    : conversion.letter == 'e' ? std::chars_format::scientific
                                                               : std::chars_format::general;
    constexpr int kMostDecimals = 100;
    char buffer[320 + kMostDecimals];
    const int decimals = conversion.precision < 0 ? 6 : std::min(conversion.precision, kMostDecimals);
    const char* end = std::to_chars(buffer, buffer + sizeof buffer, std::fabs(value), style, decimals).ptr;
    AppendPadded(out, conversion, std::signbit(value) ? '-' : conversion.plusSign, {buffer, end});
}

void AppendArgument(std::string& out, Conversion conversion, const FormatArgument& argument) {
    if (argument.kind == FormatArgument::Text) {
        const size_t limit = conversion.letter == 'c'   ? 1
                             : conversion.precision < 0 ? SIZE_MAX
                                                        : size_t(conversion.precision);
        return AppendPadded(out, conversion, 0, argument.text.substr(0, limit));
    }
    if (conversion.letter == 's') conversion.letter = argument.kind == FormatArgument::Real ? 'g' : 'd';
    if (conversion.letter == 'c') {
        const char character = static_cast<char>(WholeValue(argument));
        AppendPadded(out, conversion, 0, {&character, 1});
    } else if (conversion.letter == 'f' || conversion.letter == 'e' || conversion.letter == 'g') {
        AppendReal(out, conversion, argument);
    } else {
        AppendInteger(out, conversion, argument);
    }
}

}  // namespace

std::string FormatList(std::string_view format, std::initializer_list<FormatArgument> list) {
    constexpr std::string_view kLetters = "diuxXcfegs";
    Arguments arguments{list.begin(), list.end()};
    std::string out;
    for (size_t percent; (percent = format.find('%')) != format.npos;) {
        out += format.substr(0, percent);
        format.remove_prefix(percent + 1);
        const Conversion conversion = TakeConversion(format, arguments);
        if (kLetters.find(conversion.letter) == kLetters.npos) {
            if (conversion.letter) out += conversion.letter;
        } else if (const FormatArgument* argument = arguments.Take()) {
            AppendArgument(out, conversion, *argument);
        }
    }
    out += format;
    return out;
}
