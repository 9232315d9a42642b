// The folders that tests and benchmarks work with.
#pragma once

#include <string>

// Absolute paths below the source tree and the build folder.
std::string SourcePath(const std::string& relative);
std::string BuildPath(const std::string& relative);

// A fresh, empty current folder (of the platform layer and of the process), removed again when this goes.
// Every test and every benchmark is already inside one.
class DataFolder {
public:
    DataFolder();
    ~DataFolder();

private:
    std::string path_;
};
