// Names with letters that code page 1255 lacks. The program sees a '?' in their place and still finds the file.
#pragma once

#include <string>

namespace platform {

// What the program gets to see of an absolute native path.
std::string PathFromNative(const std::string& native);

// The way back for one name, UTF-8 like its folder, which ends in a slash.
std::string RestoreLostLetters(const std::string& folder, const std::string& seenName);

}  // namespace platform
