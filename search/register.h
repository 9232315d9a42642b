// Fills the rows of the address search and the route planning in the program's tables.
#pragma once

void RegisterSearch();

// Its parts, each in the file of what it registers.
void RegisterAddressDialogs();
void RegisterPlaceDialogs();
void RegisterRoutePlanning();
void RegisterRouteDirections();
