// What the unit of a refrigerated lorry reports beyond its position: two cold rooms, and its engine.
#pragma once

#include "samples/standin/unit_answers.h"

// A position block with the temperatures of that moment.
std::string LorryTemperatureReport(const UnitFix& fix);

// An engine event with brakes and liquids; code 0 is no event.
constexpr uint8_t kLorryIdles = 3, kLorryDrivesOn = 4;
std::string LorryEngineReport(const UnitFix& fix, uint8_t code);
std::string LorryEngineReadings(const UnitFix& fix);

// To the questions for its stored temperatures and for its engine; empty for any other command.
std::string LorryAnswer(std::string_view command, const UnitFix& fix);
