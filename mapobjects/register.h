// Fills the rows of all that stands on the map, and of the searches, in the program's tables.
#pragma once

void RegisterMapObjects();

// Its parts, each in the file of what it registers.
void RegisterOverlays();
void RegisterAddressDialogs();
void RegisterLandmarks();
void RegisterObjectDocument();
void RegisterNamedPoints();
void RegisterStops();
void RegisterIcons();
void RegisterShapes();
void RegisterTextLabels();
void RegisterObjectTables();
void RegisterQueryDialog();
void RegisterRoutePlanning();
void RegisterPlaceDialogs();
void RegisterCityRenaming();
void RegisterLegendEditor();
