// The main window's own rows in the tables of commands, steps, layers and dialogs.
#pragma once

void RegisterShell();

// Its parts, each in the file of what it registers.
void RegisterAboutDialogs();
void RegisterViewCommands();
void RegisterViewDialogs();
void RegisterRasterDialog();
void RegisterBaseMapLayers();
void RegisterUnitActions();
