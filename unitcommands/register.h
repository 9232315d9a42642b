// Fills the rows of the units' command windows in the program's tables.
#pragma once

void RegisterUnitCommands();

// Its parts, each in the file of what it registers.
void RegisterInputWindows();
void RegisterMessageOutWindow();
