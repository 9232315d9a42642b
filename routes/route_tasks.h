// What routes and schedules need done as time passes.
#pragma once

// For every tick of the gateway; each job knows when it is due.
void RunRouteTasks();

// The link is down. When it is back soon, the buses go on with their runs; later, too much may have happened.
void CloseBusLines();
void TakeUpRoutes();
