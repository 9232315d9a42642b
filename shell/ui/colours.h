// The colour of alarms, and those that the operator is offered.
#pragma once

#include <array>

#include "platform/types.h"

inline constexpr COLORREF kAlarmRed = RGB(0xDC, 0x26, 0x26);

inline std::array<COLORREF, 16> gCustomColours{};
