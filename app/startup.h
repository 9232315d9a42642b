// The start and the end of the program.
#pragma once

// The three stages of a run, after the subsystems have filled their rows. The current folder is the data folder.
bool StartApplication();  // false when the main window could not be made

void StopApplication();
