// What passed between the program and a unit about routes: a line in "<vehicle>.sel", and the same to the gateway.
#pragma once

#include <string>

// The line has no line end.
void LogSelection(int track, const std::string& line);

// LogTimeStamp with slashes in the date.
std::string SlashedTimeStamp();
