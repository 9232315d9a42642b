// Fills the rows of the tracks, their replays and their panels in the program's tables.
#pragma once

void RegisterTracks();

// Its parts, each in the file of what it registers.
void RegisterTrackActionWindows();
void RegisterDisplayCommands();
void RegisterUnitButtons();
void RegisterWindowCommands();
void RegisterPluginCommands();
void RegisterMapHits();
void RegisterStillInAlerts();
void RegisterRouteTables();
void RegisterSignInfo();
void RegisterCommStatus();
void RegisterHistoryMaintenance();
void RegisterReportDialogs();
void RegisterReportRequests();
void RegisterTrackSetup();
void RegisterGpsControl();
void RegisterTrackDisplayDialogs();
void RegisterLayoutEditor();
void RegisterAlertPalette();
