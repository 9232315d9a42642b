// Field escapes and name lists.
#include "model/field_escape.h"

#include <algorithm>

#include "model/track_types.h"

namespace {

using namespace std::string_view_literals;

// Each byte of the first is written as a backslash and the letter below it.
constexpr auto kPlainBytes = "\0\n\r$*,;\\,"sv;
constexpr auto kEscapeLetters = "0nrdacs\\C"sv;

}  // namespace

std::string EscapeField(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        if (const size_t row = kPlainBytes.find(byte); row != kPlainBytes.npos)
            text += {'\\', kEscapeLetters[row]};
        else
            text += byte;
    }
    return text;
}

std::string EscapeText(std::string_view text) {
    return EscapeField(text.substr(0, text.find('\0')));
}

std::string UnescapeField(std::string_view text) {
    std::string bytes;
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] != '\\') {
            bytes += text[at];
        } else if (++at < text.size()) {
            const size_t row = kEscapeLetters.find(text[at]);
            bytes += row == kEscapeLetters.npos ? text[at] : kPlainBytes[row];
        }
    }
    return bytes;
}

size_t FindNameInList(const NameList& list, std::string_view name) {
    return size_t(std::lower_bound(list.begin(), list.end(), name.substr(0, kMaxTrackName)) - list.begin());
}

bool IsNameInList(const NameList& list, std::string_view name) {
    return std::binary_search(list.begin(), list.end(), name.substr(0, kMaxTrackName));
}

void AddNameToList(NameList& list, std::string_view name) {
    if (!IsNameInList(list, name))
        list.emplace(list.begin() + FindNameInList(list, name), name.substr(0, kMaxTrackName));
}

void RemoveNameFromList(NameList& list, std::string_view name) {
    if (IsNameInList(list, name)) list.erase(list.begin() + FindNameInList(list, name));
}
