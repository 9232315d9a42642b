// The bus lines: each with the stops of its two directions, its next departures and the estimates at its stops.
#pragma once

#include <string>
#include <vector>

inline constexpr char kAllLinesFile[] = "buslines.lin", kShownLinesFile[] = "busLinesShow.lin";

// The lines of a line file that have a comma, each with '2' in the direction's place read as '1'.
std::vector<std::string> ReadLineFile(const char* path);

// Reads the operator's line file with the routes and schedules, announces the lines to the clients and asks the server
// what it expects of them.
void LoadBusLines();

// The same for an operator who begins to watch the lines; most get the schedule files from the server.
void OpenBusLines();

// Asks the server for the expected schedule of every line, in each of its directions.
void RequestExpectedSchedules();

// The same when the lines or their routes have changed.
void HandleRouteUpdated();

void FreeBusLines();

// Asks the server for the schedule files of a line, or with -1 of all. The names that it builds stay inside.
void BuildScheduleFileName(int line);
// Asks for the two line files; the operator's own choice of lines stays.
void RequestBusLineFiles();
