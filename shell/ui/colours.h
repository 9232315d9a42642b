// The colours that the operator is offered.
#pragma once

#include <array>

#include "platform/types.h"

inline std::array<COLORREF, 16> gCustomColours{};
