// Fills the rows of addresses, landmarks, place tags, street signs and overlays in the program's tables.
#pragma once

void RegisterMapObjects();

// Its parts, each in the file of what it registers.
void RegisterOverlays();
void RegisterAddressDialogs();
void RegisterLandmarks();
