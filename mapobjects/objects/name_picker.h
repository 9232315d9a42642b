// SELECTITEMNAME: the operator picks one of some names.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

// The index of the name that was picked; nothing after Cancel. The list shows them sorted.
std::optional<size_t> PickName(HWND owner, const std::vector<std::string>& names, const char* title);
