// Fills the rows of the units' reports in the program's tables.
#pragma once

void RegisterUnitReports();

// Its parts, each in the file of what it registers.
void RegisterLinkReports();
void RegisterUnitReplies();
void RegisterEntityReplies();
void RegisterUnitEvents();
void RegisterInputReports();
void RegisterEmergencyReport();
void RegisterDriverMessages();
void RegisterSettingsAcks();
void RegisterClientLineReplies();
void RegisterOutputReports();
void RegisterHistoryFetch();
void RegisterEventLog();
void RegisterEngineReports();
void RegisterTemperatureReports();
void RegisterRefrigeratedAreas();
void RegisterRelayTexts();

void RegisterTrafficPackets();

void RegisterEventListWindow();
void RegisterPositionHistoryWindow();
