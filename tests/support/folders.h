// The folders that tests and benchmarks work with.
#pragma once

#include <sys/resource.h>

#include <string>

// Absolute paths below the source tree and the build folder.
std::string SourcePath(const std::string& relative);
std::string BuildPath(const std::string& relative);

// The .cpp files of everything but the tests, one behind the other.
std::string SourceCode();

// A fresh, empty current folder (of the platform layer and of the process), removed again when this goes.
// Every test and every benchmark is already inside one.
class DataFolder {
public:
    DataFolder();
    ~DataFolder();

private:
    std::string path_;
};

// No file can grow beyond so many bytes while this lives.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes);
    ~FullDisk();

private:
    rlimit before_{};
};
