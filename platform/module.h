// Shared libraries, loaded by file name.
#pragma once

#include "platform/types.h"

using HMODULE = struct ModuleHandle*;

HMODULE LoadLibrary(TextArg path);  // null when it cannot be loaded
// Only what the library itself exports, not what its dependencies do; else null.
void* GetProcAddress(HMODULE module, TextArg name);
void FreeLibrary(HMODULE module);
