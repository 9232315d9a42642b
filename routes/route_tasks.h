// What routes and schedules need done as time passes.
#pragma once

// For every tick of the gateway; each job knows when it is due.
void RunRouteTasks();

// False from a lost link until the vehicles are here again.
bool AreLinesWatched();

// At the log-in. After a short loss of the link the buses go on with their runs; later, too much may have happened.
void TakeUpRoutes();
