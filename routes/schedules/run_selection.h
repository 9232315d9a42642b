// A driver has chosen a route: it is checked against the day's schedules, and his unit is sent the run that is due.
#pragma once

#include <cstdint>
#include <string>

#include "model/unit_message.h"
#include "routes/schedules/schedule_file.h"

// `requestValue` is the time under which the unit keeps the driver's choice; -1 when it keeps none.
void HandleRouteSelection(int track, const std::string& code, int64_t requestValue);

// Sends the trip and the stop times of the run that starts at this hour and minute.
void LoadDaySchedule(int track, const std::string& route, int64_t localTime);

// Tells the unit the trip that the text of a run names, if any; RetryRouteSelection repeats it until the unit has
// acknowledged the command with it.
void SendRunIdCommand(int track, const std::string& text, const std::string& route, int64_t localStart);
void RepeatRunId(int track);
void NoteRunIdTaken(int track, UnitMessageView command);

// Makes the rules of a run, when it has any, the track's stop times and sends them to its unit.
void CheckSelectionRules(int track, const std::string& route, const ScheduledRun& run);

// The fields that all answers to a choice begin with: the code, its number, direction, variant and suffix, and the
// unit's own value.
std::string SelectionAnswerFields(int track, const std::string& code);
