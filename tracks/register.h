// Fills the rows of the tracks, their replays and their panels in the program's tables.
#pragma once

void RegisterTracks();

// Its parts, each in the file of what it registers.
void RegisterTrackActionWindows();
void RegisterDisplayCommands();
void RegisterTrackMenu();
void RegisterTrackSelection();
void RegisterStillInAlerts();
void RegisterCommStatus();
void RegisterHistoryMaintenance();
void RegisterReportDialogs();
void RegisterTrackSetup();
void RegisterTrackDisplayDialogs();
void RegisterLayoutEditor();
void RegisterLayoutFiles();
void RegisterVehicleWindows();
void RegisterAlertPalette();
void RegisterTrackSetupPackets();
void RegisterUnitActions();
