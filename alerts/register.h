// Fills the rows of alert regions and events in the program's tables.
#pragma once

void RegisterAlerts();

// Its parts, each in the file of what it registers.
void RegisterRegionSets();
void RegisterRegionMap();
void RegisterRegionCommands();
void RegisterRegionImports();
void RegisterEventMessages();
void RegisterEventSettings();
void RegisterRegionGroups();
