// Reading what the operator has typed into a field, and telling him what is wrong with it.
#pragma once

#include <string>

#include "platform/types.h"

// Shows the text and then moves the focus to the field.
void ComplainAboutField(HWND dialog, int field, const std::string& text);

// The number in a field; nothing when it holds none.
std::optional<double> NumberInField(HWND dialog, int id);
