// What the resource scripts hold, once they are read. resources/README.md describes their form.
#pragma once

#include <strings.h>

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace platform {

struct IgnoringCase {
    bool operator()(const std::string& a, const std::string& b) const { return strcasecmp(a.c_str(), b.c_str()) < 0; }
};

inline bool SameIgnoringCase(const std::string& a, const std::string& b) {
    return strcasecmp(a.c_str(), b.c_str()) == 0;
}

struct ControlTemplate {
    std::string className, text;
    int id = 0;
    DWORD style = 0, exStyle = 0;
    RECT rect{};  // dialog units

    bool ShowsText() const;  // else the text names a picture, or is the user's
    bool NamesPicture() const;
};

struct DialogTemplate {
    std::string name, caption;
    std::string like = {};  // the template whose frame and controls it takes over
    DWORD style = 0, exStyle = 0;
    RECT rect{};
    bool fixedLayout = false;
    std::vector<ControlTemplate> controls;
};

struct MenuEntry {
    UINT flags = 0;
    int command = 0;
    std::string text;
    std::vector<MenuEntry> entries;
};

struct Accelerator {
    UINT key;
    int command;
    bool shift, control, alt;
};

struct StringEntry {
    std::string text;
    bool verbatim;
};

struct ResourceSet {
    std::map<std::string, DialogTemplate, IgnoringCase> dialogs;
    std::map<std::string, std::vector<MenuEntry>, IgnoringCase> menus;
    std::map<std::string, std::vector<Accelerator>, IgnoringCase> accelerators;
    std::map<UINT, StringEntry> strings;
    std::vector<std::string> problems;
};

// Adds a script, given in UTF-8. Lines that cannot be read are left out and listed as problems.
void ReadScript(const std::string& fileName, std::string_view source, ResourceSet& set);
// Once all scripts are read: gives every template that is LIKE another what it takes over.
void CompleteTemplates(ResourceSet& set);
std::optional<DWORD> NamedConstant(const std::string& name);

ResourceSet& Resources();

}  // namespace platform
