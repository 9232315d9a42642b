// Makes the program's symbol and pattern libraries from pictures drawn in text. Throws std::runtime_error when it
// cannot.
#pragma once

#include <string>

// Writes the index and, with ".dat" behind its name, the data file. samples/symbols/symbols.txt shows the form of the
// text.
void WritePictureLibrary(const std::string& text, const std::string& indexPath);

// "symbols" and "patterns" in the data folder, from "symbols.txt" and "patterns.txt" in the source folder.
void InstallPictureLibraries(const std::string& sourceFolder, const std::string& dataFolder = ".");
