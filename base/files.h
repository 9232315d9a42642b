// Text files line by line, the parts of a path, and the one rule for names that come from outside.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Whether a name from outside may become a file name. Refused: the empty name, a leading dot, control bytes and
// any of / \ : * ? " < > |.
bool PlainFileName(std::string_view name);

// Takes the next line off the front of `rest`, without its "\n" or "\r\n". False when nothing is left.
bool ReadTextLine(std::string_view& rest, std::string& line);

// Begins a text file in UTF-8. Those without it are in code page 1255.
inline constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

// The lines of a file without their line ends; nothing when it cannot be read.
std::optional<std::vector<std::string>> ReadTextLines(const std::string& path);
std::vector<std::string> LinesOf(const std::string& path);  // none when it cannot be read

// Replaces the file by these lines, each ended with "\r\n". On failure the old file stays.
bool WriteTextLines(const std::string& path, const std::vector<std::string>& lines);

// Adds the line and "\r\n" to the file, which is created when missing.
bool AppendTextLine(const std::string& path, std::string_view line);

// What follows the last ':', '/' or '\'.
std::string FileNamePart(std::string_view path);

// What stands before the file name, with its separator; empty for a bare name.
std::string FolderPart(std::string_view path);

// The path without the last '.' of its file name and what follows it.
std::string WithoutExtension(std::string_view path);

// Whether the path ends in the extension (".bmp") in any letter case.
bool HasExtension(std::string_view path, std::string_view extension);
