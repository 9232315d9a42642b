// The texts, templates and pictures that are compiled into the program, and the language they are shown in.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

// From now on templates, menus and texts come in Hebrew and new dialogs are laid out from the right, or not.
void SetHebrewInterface(bool hebrew);
bool IsHebrewInterface();

// A text of the string table: one of a VERBATIM table as it stands, another translated. Empty when there is none.
std::string LoadString(UINT id);

// A text of the program's own in the language of the interface: its twin in the catalogue when it is written in the
// other language, else the text itself.
std::string Translate(TextArg text);

// The bytes of a file of resources/, such as "pictures/ZoomInBmp.svg", in any letter case; empty when there is none.
std::string_view ResourceFile(TextArg name);
bool HasPicture(TextArg name);

// Between the program's code page 1255 and UTF-8. A character that the code page lacks becomes '?'.
std::string ToUtf8(std::string_view text);
std::string FromUtf8(std::string_view text);

// For the test of all resources.
std::vector<std::string> DialogTemplateNames();
std::vector<std::string> ResourceProblems();  // faults in the scripts, and texts that lack their twin
