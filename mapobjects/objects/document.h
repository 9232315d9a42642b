// The document that the operators keep about a vehicle or an object on the map.
#pragma once

#include <string>

// Opens "<first word of the name>.hlp" when there is one, else the ".doc" of that name, which is created when missing.
void OpenObjectDocument(const std::string& name);

// The same, but a missing one is created only when the operator says so. False when none is opened.
bool AskOpenObjectDocument(const std::string& name);
