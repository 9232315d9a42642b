// PokeLoc: a program that talks DDE asks the operator to point at a place.
#pragma once

#include <string>

#include "platform/types.h"

// The text is the program's service name, and perhaps a radius in miles. Its window makes way until it has the answer.
void ShowPokeLocDialog(HWND caller, const std::string& text);
