// Shared libraries, loaded by file name.
#pragma once

#include <string>

#include "platform/types.h"

using HMODULE = struct ModuleHandle*;

HMODULE LoadLibrary(TextArg path);  // null when it cannot be loaded
std::string WhyNotLoaded();         // in the system's words, right after that
// Only what the library itself exports, not what its dependencies do; else null.
void* GetProcAddress(HMODULE module, TextArg name);
void FreeLibrary(HMODULE module);
