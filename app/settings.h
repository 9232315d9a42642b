// Reading "settings" and "alerts.stp", and applying them to the whole program.
#pragma once

// Sets the options whose first value depends on the language or on the system's time zone.
void InitOptions();

// Reads "settings" and applies it to the menu, the map, the panels and the other subsystems.
void LoadSettings();

// The view with which the operator starts. False when it is the program's own.
bool LoadAlertSetup();

// For an organisation whose maps lie elsewhere than the view.
void ShowFirstMapIfNoneIsInView();
