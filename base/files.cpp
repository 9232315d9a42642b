// Text files and file names.
#include "base/files.h"

#include <algorithm>

#include "base/text.h"
#include "platform/file.h"
#include "platform/resource.h"

namespace {

size_t NameStart(std::string_view path) {
    return path.find_last_of(":/\\") + 1;
}

}  // namespace

bool PlainFileName(std::string_view name) {
    const auto isControl = [](unsigned char c) { return c < ' ' || c == 0x7F; };
    return !name.empty() && name[0] != '.' && name.find_first_of("/\\:*?\"<>|") == name.npos &&
           std::none_of(name.begin(), name.end(), isControl);
}

bool ReadTextLine(std::string_view& rest, std::string& line) {
    if (rest.empty()) return false;
    line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line.ends_with('\r')) line.pop_back();
    return true;
}

std::optional<std::vector<std::string>> ReadTextLines(const std::string& path) {
    std::optional<std::string> text = ReadWholeFile(path);
    if (!text) return std::nullopt;
    if (text->starts_with(kUtf8Mark)) text = FromUtf8(text->substr(kUtf8Mark.size()));
    std::vector<std::string> lines;
    std::string line;
    for (std::string_view rest = *text; ReadTextLine(rest, line);) lines.push_back(line);
    return lines;
}

std::vector<std::string> LinesOf(const std::string& path) {
    return ReadTextLines(path).value_or(std::vector<std::string>{});
}

bool WriteTextLines(const std::string& path, const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\r\n";
    return ReplaceFile(path, text);
}

bool AppendTextLine(const std::string& path, std::string_view line) {
    File file(path, FileMode::Append);
    const auto size = file.Size();
    if (file.Write(std::string(line) + "\r\n")) return true;
    file.Truncate(size);  // or the next line would stand behind a torn one
    return false;
}

std::string FileNamePart(std::string_view path) {
    return std::string(path.substr(NameStart(path)));
}

std::string FolderPart(std::string_view path) {
    return std::string(path.substr(0, NameStart(path)));
}

std::string WithoutExtension(std::string_view path) {
    const size_t dot = path.rfind('.');
    return std::string(dot >= NameStart(path) ? path.substr(0, dot) : path);
}

bool HasExtension(std::string_view path, std::string_view extension) {
    return path.size() >= extension.size() && EqualsNoCase(path.substr(path.size() - extension.size()), extension);
}
