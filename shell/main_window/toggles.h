// The options that menu items switch on and off, with what follows from them on the map and the tool bar.
#pragma once

#include "model/options.h"
#include "shell/main_window/commands.h"

// Flips an option and the check mark of its command. Returns whether it is on now.
template <typename Option>
bool ToggleOption(Option& option, int command) {
    option = option == kOptionOn ? kOptionOff : kOptionOn;
    CheckCommand(command, option == kOptionOn);
    return option == kOptionOn;
}

void ToggleRasterLayer103();  // the street signs; no raster map
void ToggleRasterLayer104();  // the place tags; no raster map
void ToggleRasterDisplay();   // the raster maps

// Makes the check marks of the menu and the pressed buttons of the tool bar show the options.
void ShowOptionsInMenu();

void RegisterToggles();
