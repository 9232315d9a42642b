// A file as a range of memory. The system reads only the pages that are touched, and may drop them again.
#pragma once

#include <memory>
#include <string_view>

#include "platform/types.h"

// Null when the file cannot be opened or is empty. Should the file be cut short, or its disk fail, the lost part reads
// as zeros. For the interface thread only.
std::shared_ptr<const std::string_view> MapViewOfFile(TextArg path);
