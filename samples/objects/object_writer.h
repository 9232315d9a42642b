// Makes the icons, shapes and texts that the sample's operators find on the map.
#pragma once

#include <string>

// Turns a text in the form of objects.txt into the files "client.*" of a folder. False when it cannot.
bool WriteMapObjects(const std::string& source, const std::string& folder);
