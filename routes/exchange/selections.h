// The selections that the program makes in units and withdraws from them, and the plain answers to both.
#pragma once

#include <string>

#include "routes/exchange/route_messages.h"

// Works once in ten seconds. For ten minutes it repeats a withdrawal with its replacement, and the trip of a run.
void RetryRouteSelection();

// Sends a selection for a run of the schedule, unless "filterRouteSelection.txt" holds its line back, and with it what
// the unit and the fare collection need to know of the run.
void SendFilteredRouteSelection(int track, const RouteSelection& selection, const std::string& runText);

// The unit has confirmed this selection.
void NoteSelectionTaken(int track, const RouteSelection& selection);
