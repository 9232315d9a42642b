// Makes the alert regions and the sounds of the sample organisation. Both throw std::runtime_error when they fail.
#pragma once

#include <string>

// Turns a text in the form of regions.txt into the files "alerts.*" of a folder.
void InstallAlertRegions(const std::string& source, const std::string& folder);

// Writes the ".wav" files that the program plays by name.
void InstallSounds(const std::string& folder);
