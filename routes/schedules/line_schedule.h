// A line's next departures from its schedule, and the schedules that the server sends.
#pragma once

#include <string>
#include <string_view>

#include "model/bus_lines.h"

inline constexpr char kBadRulesFile[] = "BadRules.txt";

// So long after its time a departure stands on the boards, unless the bus has left.
inline constexpr int64_t kBoardSeconds = 420;

// So long it is waited for: at least until the operator wants to be told.
int64_t AwaitedSeconds();

// Takes the departures of a direction that are expected, and the stop times of the next, from the day's schedule.
void ReadLineNextDepartures(BusLineRecord& line, int direction);
void ReadLineNextDepartures(std::string_view route);

// Whether they were read from another file than there is now, or on another day.
bool HasScheduleChanged(const BusLineRecord& line, int direction);

// The text after "ExpLineSched,": the name of a line, then its runs for today, all parted by commas. A text that begins
// with no known line is taken as the request below.
void HandleExpLineSchedText(const std::string& text);
