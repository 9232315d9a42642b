// The language of the interface, and the texts of the string table.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>

inline uint8_t gHebrew = 0;  // above 0: Hebrew texts, laid out from the right

// The text of the string table for the screen; empty when there is none. Without gHebrew it is never Hebrew.
std::string LoadResString(int id);

// The same for a file, a unit, the server, a client or a plug-in, and for comparing: a Hebrew text stays Hebrew.
std::string LoadPassedOnString(int id);

using StringLoader = std::string (*)(int id);  // one of the two

// For a text that was built to be passed on and is shown after all: wherever it holds one of these texts of the string
// table, that becomes the text for the screen.
std::string WithShownStrings(std::string text, std::initializer_list<int> ids);
