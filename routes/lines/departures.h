// The live state of the lines: departures that are overdue, and the minutes until the next bus at every stop.
#pragma once

#include <string>

#include "model/bus_lines.h"

// Works once in ten seconds, however often it is called; the second does not wait for that.
void CheckLineDepartures();
void CheckLineDeparturesNow();

// When this log-in began to watch the lines. How earlier departures went is not known.
inline int64_t gLinesWatchedSince = 0;

struct SoonestLine {
    int minutes = kNoFollowingBus;  // stays so when no line announces the stop
    int line = -1;
    int direction = 0;
};

// Among the lines whose names begin with the same four characters as this one's.
SoonestLine FindSoonestLineAtStop(const std::string& lineName, const std::string& stopNumber);
