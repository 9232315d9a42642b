// The rows that alert regions and events fill in the program's tables.
#pragma once

void RegisterAlerts();

// Its parts.
void RegisterRegionCommands();
void RegisterRegionImports();
void RegisterEventMessages();
void RegisterEventSettings();
