// Reading "settings" and "alerts.stp", and applying them to the whole program.
#pragma once

// Sets the options whose first value depends on the language or on the system's time zone.
void InitOptions();

// Reads "settings" and applies it to the menu, the map, the panels and the other subsystems.
void LoadSettings();

bool LoadAlertSetup();
