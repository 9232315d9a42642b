// A line's next departures from its schedule, and the schedules that the server sends.
#pragma once

#include <string>
#include <string_view>

#include "model/bus_lines.h"

inline constexpr char kBadRulesFile[] = "BadRules.txt";

// Takes the next two departures of a direction, and the stop times of the first, from today's schedule.
void ReadLineNextDepartures(BusLineRecord& line, int direction);
void ReadLineNextDepartures(std::string_view route);

// Names the coming runs whose vehicle is unknown, each once.
void TellRunsWithoutVehicle();

// Whether they were read from another file than there is now, or on another day.
bool HasScheduleChanged(const BusLineRecord& line, int direction);

// The text after "ExpLineSched,": the name of a line, then its runs for today, all parted by commas. A text that begins
// with no known line is taken as the request below.
void HandleExpLineSchedText(const std::string& text);
