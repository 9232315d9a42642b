// Backslash escapes for bytes inside comma-separated lines, and the sorted name lists of database clients.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// NUL, LF, CR, $, *, comma, semicolon and backslash become \0 \n \r \d \a \c \s and two backslashes.
std::string EscapeField(std::string_view bytes);
// The same for a text, which ends at its first NUL.
std::string EscapeText(std::string_view text);
std::string UnescapeField(std::string_view text);

// Track names in byte order, each once, cut at 16 characters.
using NameList = std::vector<std::string>;
// The position of the first entry that is not below the name.
size_t FindNameInList(const NameList& list, std::string_view name);
bool IsNameInList(const NameList& list, std::string_view name);
void AddNameToList(NameList& list, std::string_view name);
void RemoveNameFromList(NameList& list, std::string_view name);
