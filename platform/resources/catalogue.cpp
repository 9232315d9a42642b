// The embedded files, the string table and the Hebrew catalogue.
#include <algorithm>
#include <cctype>
#include <sstream>
#include <unordered_map>

#include "platform/internal/embedded.h"
#include "platform/resource.h"
#include "platform/resources/script.h"
#include "platform/testing.h"
#include "platform/widgets/look.h"

using namespace platform;

namespace {

constexpr char kRightToLeftMark = '\xFE';

bool gHebrewInterface = false;

bool IsHebrewLetter(u8 byte) {
    return byte >= 0xE0 && byte <= 0xFA;
}

bool IsHebrew(std::string_view text) {
    return std::ranges::any_of(text, IsHebrewLetter);
}

// Texts are laid out from the left unless they begin with the mark. Only bare Hebrew words read the same either way.
std::string Marked(const std::string& hebrew) {
    const bool isBare = std::ranges::all_of(hebrew, [](u8 byte) { return IsHebrewLetter(byte) || byte == ' '; });
    if (isBare || !IsHebrew(hebrew)) return hebrew;
    return kRightToLeftMark + hebrew +
           (std::ispunct(static_cast<u8>(hebrew.back())) ? std::string(1, kRightToLeftMark) : "");
}

std::string Unescaped(std::string text) {
    for (const auto& [escape, character] : {std::pair{"\\n", "\n"}, {"\\r", "\r"}})
        for (size_t at; (at = text.find(escape)) != text.npos;) text.replace(at, 2, character);
    return text;
}

struct Catalogues {
    std::unordered_map<std::string, std::string> twins, inReadingOrder;
};

const Catalogues& ReadCatalogues() {
    static const Catalogues catalogues = [] {
        Catalogues read;
        std::istringstream lines(FromUtf8(ResourceFile("hebrew.txt")));
        for (std::string line; std::getline(lines, line);) {
            std::istringstream fields(line);
            std::string text, twin, ordered;
            std::getline(std::getline(std::getline(fields, text, '\t'), twin, '\t'), ordered);
            text = Unescaped(text);
            if (!ordered.empty()) read.inReadingOrder.emplace(text, Unescaped(ordered));
            if (!twin.empty()) read.twins.emplace(text, Marked(Unescaped(twin)));
        }
        return read;
    }();
    return catalogues;
}

const std::unordered_map<std::string, std::string>& Catalogue() {
    return ReadCatalogues().twins;
}

// Without the mark of the access key, and without the name of the accelerator.
std::string KeyOf(std::string english) {
    english.resize(std::min(english.find('\t'), english.size()));
    for (size_t at = 0; (at = english.find('&', at)) != english.npos; ++at)
        if (english[at + 1] != ' ') english.erase(at, 1);
    return english;
}

void CheckTwin(const std::string& where, const std::string& text, std::vector<std::string>& problems) {
    const std::string key = KeyOf(text);
    if (IsHebrew(key)) {
        if (!Catalogue().contains(key) || IsHebrew(Catalogue().at(key)))
            problems.push_back(where + ": no English for \"" + ToUtf8(key) + "\"");
        return;
    }
    const bool hasWord =
        std::ranges::adjacent_find(key, [](u8 a, u8 b) { return std::isalpha(a) && std::isalpha(b); }) != key.end();
    if (hasWord && !Catalogue().contains(key)) problems.push_back(where + ": no Hebrew for \"" + ToUtf8(key) + "\"");
}

void CheckTwin(const std::string& where, const std::vector<MenuEntry>& entries, std::vector<std::string>& problems) {
    for (const MenuEntry& entry : entries) {
        CheckTwin(where, entry.text, problems);
        CheckTwin(where, entry.entries, problems);
    }
}

}  // namespace

ResourceSet& platform::Resources() {
    static ResourceSet& set = *[] {
        auto* read = new ResourceSet;  // texts are still asked for while the program ends
        for (const EmbeddedFile* file = kEmbeddedFiles; file->name; ++file)
            if (std::string_view(file->name).ends_with(".rc")) ReadScript(file->name, {file->begin, file->end}, *read);
        CompleteTemplates(*read);
        return read;
    }();
    return set;
}

void SetHebrewInterface(bool hebrew) {
    gHebrewInterface = hebrew;
    platform::SetToolkitLanguage(hebrew);
}

bool IsHebrewInterface() {
    return gHebrewInterface;
}

std::string LoadString(UINT id) {
    const auto found = Resources().strings.find(id);
    if (found == Resources().strings.end()) return "";
    return found->second.verbatim ? found->second.text : Translate(found->second.text);
}

std::string Translate(TextArg text) {
    const std::string written = text.chars;
    if (IsHebrew(written) == gHebrewInterface) {
        const auto ordered = ReadCatalogues().inReadingOrder.find(written);
        return ordered == ReadCatalogues().inReadingOrder.end() ? written : ordered->second;
    }
    const auto found = Catalogue().find(KeyOf(written));
    return found == Catalogue().end() ? written
                                      : found->second + written.substr(std::min(written.find('\t'), written.size()));
}

std::string_view ResourceFile(TextArg name) {
    for (const EmbeddedFile* file = kEmbeddedFiles; file->name; ++file)
        if (strcasecmp(file->name, name.chars) == 0) return {file->begin, file->end};
    return {};
}

bool HasPicture(TextArg name) {
    const std::string path = std::string("pictures/") + name.chars;
    return !ResourceFile(path + ".svg").empty() || !ResourceFile(path + ".png").empty();
}

std::vector<std::string> DialogTemplateNames() {
    std::vector<std::string> names;
    for (const auto& [name, form] : Resources().dialogs)
        if (!name.ends_with("_HE")) names.push_back(name);
    return names;
}

std::vector<std::string> ResourceProblems() {
    const ResourceSet& set = Resources();
    std::vector<std::string> problems = set.problems;
    for (const auto& [name, form] : set.dialogs) {
        for (const ControlTemplate& control : form.controls)
            if (control.NamesPicture() && !HasPicture(control.text))
                problems.push_back(name + ": no picture " + control.text);
        if (name.ends_with("_HE") || set.dialogs.contains(name + "_HE")) continue;
        CheckTwin(name, form.caption, problems);
        for (const ControlTemplate& control : form.controls)
            if (control.ShowsText()) CheckTwin(name, control.text, problems);
    }
    for (const auto& [name, entries] : set.menus) CheckTwin(name, entries, problems);
    for (const auto& [id, entry] : set.strings)
        if (!entry.verbatim || IsHebrew(entry.text)) CheckTwin("text " + std::to_string(id), entry.text, problems);
    return problems;
}

std::vector<std::string> AddResourceScript(const std::string& source) {
    Resources().problems.clear();
    ReadScript("script", source, Resources());
    return Resources().problems;
}
