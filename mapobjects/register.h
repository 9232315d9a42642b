// Fills the rows of all that stands on the map, and of the searches, in the program's tables.
#pragma once

void RegisterMapObjects();

// Its parts, each in the file of what it registers.
void RegisterOverlays();
void RegisterLandmarks();
void RegisterObjectDocument();
void RegisterObjectMerge();
void RegisterNamedPoints();
void RegisterStops();
void RegisterIcons();
void RegisterShapes();
void RegisterTextLabels();
void RegisterObjectTables();
void RegisterCityRenaming();
void RegisterLegendEditor();

void RegisterBaseMapLayers();
void RegisterStatusLine();
