// Builds and takes apart texts with printf and scanf formats. The arguments carry their own types, so a format
// that does not match them gives a wrong text at worst, never a crash.
#pragma once

#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// One value handed to Format.
struct FormatArgument {
    enum Kind : uint8_t { Int32, Int64, Real, Text };

    template <class T>
    explicit FormatArgument(const T& value) {
        if constexpr (std::is_array_v<T>) {
            static_assert(sizeof value[0] == 1, "only arrays of characters are texts");
            const char* field = reinterpret_cast<const char*>(value);
            text = {field, strnlen(field, sizeof value)};
        } else if constexpr (std::is_floating_point_v<T>) {
            kind = Real;
            real = value;
        } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
            kind = sizeof value > 4 ? Int64 : Int32;
            integer = static_cast<int64_t>(value);
        } else if constexpr (std::is_pointer_v<T>) {
            text = value ? value : "";
        } else {
            text = value;
        }
    }

    Kind kind = Text;
    int64_t integer = 0;
    double real = 0;
    std::string_view text;
};

// One variable handed to Scan.
struct ScanTarget {
    enum Kind : uint8_t { Integer, Real, String, Characters };

    template <class T>
    explicit ScanTarget(T&& target) {
        using Plain = std::remove_reference_t<T>;
        if constexpr (std::is_pointer_v<Plain>) {
            Point(target);
        } else {
            static_assert(std::is_lvalue_reference_v<T>, "Scan needs a variable");
            Point(&target);
        }
    }

    Kind kind = Integer;
    void* place = nullptr;
    size_t size = 0;

private:
    template <class T>
    void Point(T* variable) {
        place = variable;
        size = sizeof(T);
        if constexpr (std::is_array_v<T>) {
            static_assert(sizeof(std::remove_extent_t<T>) == 1, "only arrays of characters take texts");
            kind = Characters;
        } else if constexpr (std::is_same_v<T, std::string>) {
            kind = String;
        } else if constexpr (std::is_floating_point_v<T>) {
            kind = Real;
        } else {
            static_assert(std::is_integral_v<T>, "Scan fills numbers, std::string and arrays of characters");
        }
    }
};

std::string FormatList(std::string_view format, std::initializer_list<FormatArgument> arguments);
int ScanList(std::string_view text, std::string_view format, std::initializer_list<ScanTarget> targets);

// printf into a string: %d %i %u %x %X %c %f %e %g %s with flags, width and precision (also *).
// "l" means 32 bits, "h" 16 bits, and "F" is ignored ("%Fs" is a text). A 64-bit argument is printed whole.
// Texts are std::string, string_view, const char* or char arrays (which need no terminator).
template <class... Arguments>
std::string Format(std::string_view format, const Arguments&... arguments) {
    return FormatList(format, {FormatArgument(arguments)...});
}

// sscanf: %d %u %x %f %c %s %[set] %[^set] %n with * and widths. Returns how many variables were filled (%n does
// not count); the others keep their values. Pass a variable or its address: any number type, std::string, or a
// char array, which is cut to fit and terminated. "%hd" wraps at 16 bits; reals are always finite.
template <class... Targets>
int Scan(std::string_view text, std::string_view format, Targets&&... targets) {
    return ScanList(text, format, {ScanTarget(static_cast<Targets&&>(targets))...});
}

// The fields between the delimiters, empty ones too ("" is one empty field). With a limit, what follows the last
// wanted field is dropped.
std::vector<std::string> SplitFields(std::string_view text, char delimiter = ',', size_t limit = SIZE_MAX);
