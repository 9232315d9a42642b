// The two windows that list what engines report, the newest row on top. They open with their first row.
#pragma once

#include <string>

// The pages of ENGINESTATUS.
enum class EnginePage { Main, Rpm, Liquid, Brake, BrakeLining, General };

// Tabs part the columns of a row.
void AddEngineStatusRow(EnginePage page, int track, const std::string& row);
void AddEngineFaultRow(int track, const std::string& row);
