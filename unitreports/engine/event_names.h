// What the events of an engine are called. Each later form of the report knows more of them.
#pragma once

#include <cstdint>
#include <string>

enum class EngineReportForm { Early, WithBrakes, Full };

constexpr uint8_t kEngineIdle = 3, kEngineIdleEnd = 4;

// In Hebrew when the interface is and the form has it. Empty for a code that the form does not know.
std::string EngineEventText(uint8_t code, EngineReportForm form);
