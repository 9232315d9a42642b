// The letters behind '&', which Alt turns into a short way to a menu or a control.
#pragma once

#include <string>
#include <vector>

#include "platform/windowing/core.h"

namespace platform {

// The key of the text's marked letter; 0 for none. A Hebrew letter counts as the Latin one on the same key.
UINT AccessKeyOf(std::string_view text);

// Marks a letter in each of the texts that has none, as long as there are letters whose key is still free.
void GiveAccessKeys(const std::vector<std::string*>& texts);

// The same for the buttons of a dialog and the labels of its fields. Their texts stay as they are; MarkedText has the
// mark.
void GiveAccessKeysToControls(const Window& dialog);
std::string MarkedText(const Window& control);

// Opens the window's menu, or works its control, that has this key. False when there is none.
bool PressAccessKey(const Window& window, UINT key);

}  // namespace platform
