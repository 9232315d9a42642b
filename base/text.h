// Searching, comparing and reordering texts of code page 1255, and a sort that survives any comparison. No windows.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>

inline bool IsHebrewLetter(char c) {
    return uint8_t(c) >= 0xE0 && uint8_t(c) <= 0xFA;
}
bool HasHebrewLetter(std::string_view text);

// The text in the order in which it is painted from left to right, for receivers that cannot reorder Hebrew
// themselves. It is read as a right-to-left paragraph; without a Hebrew letter it comes back as it is.
std::string ConvertToDisplayOrder(std::string_view text);

// The same into a field of exactly `length` bytes, cut first and filled up with zeros. An empty text leaves the
// field alone. The text may be the field itself.
void ConvertFieldToDisplayOrder(void* field, std::string_view text, size_t length);

// Letter case is that of ASCII; Hebrew has none.
std::string ToUpperCase(std::string_view text);
std::string ToLowerCase(std::string_view text);
int CompareNoCase(std::string_view a, std::string_view b);  // below, at or above 0
bool EqualsNoCase(std::string_view a, std::string_view b);
bool StartsWithNoCase(std::string_view text, std::string_view start);

// Where the pattern first occurs, or npos. Zero bytes are bytes like others.
size_t FindTextNoCase(std::string_view text, std::string_view pattern);

// Without blanks, tabs and line ends at either end.
std::string Trimmed(std::string_view text);

// The text in a fixed field, which need not be terminated.
std::string FieldText(const void* field, size_t size);
template <class Byte, size_t Size>
std::string FieldText(const Byte (&field)[Size]) {
    return FieldText(field, Size);
}

// Fills a fixed field: at most size - 1 bytes of the text, then zeros.
void SetFieldText(void* field, size_t size, std::string_view text);
template <class Byte, size_t Size>
void SetFieldText(Byte (&field)[Size], std::string_view text) {
    SetFieldText(field, Size, text);
}

// Stable insertion sort of a vector or span; compare(a, b) answers like strcmp. Unlike std::sort it is safe with
// comparisons that are not transitive, as those of names with numbers in them.
template <class Records, class Compare>
void SortRecords(Records&& records, Compare compare) {
    const auto first = std::begin(records);
    const ptrdiff_t count = std::ssize(records);
    for (ptrdiff_t i = count - 2; i >= 0; --i) {
        if (compare(first[i], first[i + 1]) <= 0) continue;
        ptrdiff_t low = i, high = count;
        while (high - low > 1) {
            const ptrdiff_t middle = (low + high) / 2;
            (compare(first[i], first[middle]) > 0 ? low : high) = middle;
        }
        std::rotate(first + i, first + i + 1, first + high);
    }
}
