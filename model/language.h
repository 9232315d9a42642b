// The language of the interface, and the texts of the string table.
#pragma once

#include <cstdint>
#include <string>

inline uint8_t gHebrew = 0;  // above 0: Hebrew texts, laid out from the right

// The text of the string table; empty when there is none.
std::string LoadResString(int id);

// The character set for fonts in the language of the interface.
int InterfaceCharset();
