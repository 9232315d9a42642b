// What routes and schedules need done as time passes.
#pragma once

// For every tick of the gateway; each job knows when it is due.
void RunRouteTasks();

// The log-in is over, and with it every track number.
void EndRouteTasks();
