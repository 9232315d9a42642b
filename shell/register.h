// Fills the rows of the main window, the map view and the settings in the program's tables.
#pragma once

void RegisterShell();

// Its parts, each in the file of what it registers.
void RegisterAboutDialogs();
void RegisterViewCommands();
void RegisterViewDialogs();
void RegisterRasterDialog();
void RegisterReferenceMap();
void RegisterCapture();
void RegisterFileChoosers();
void RegisterMapListDialogs();
void RegisterNewNames();
