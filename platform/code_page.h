// The program's code page 1255 as UTF-16, which some devices take.
#pragma once

#include <string>
#include <string_view>

std::u16string ToUtf16(std::string_view text);
// Characters outside the code page become question marks.
std::string FromUtf16(std::u16string_view text);

// Also when all of it is ASCII.
bool IsUtf8(std::string_view bytes);
