// The folders that tests and benchmarks work with.
#include "tests/support/folders.h"

#include <csignal>
#include <cstdlib>
#include <filesystem>

#include "platform/file.h"
#include "platform/resource.h"

std::string SourcePath(const std::string& relative) {
    return SOURCE_FOLDER "/" + relative;
}

std::string BuildPath(const std::string& relative) {
    return BUILD_FOLDER "/" + relative;
}

std::string SourceCode() {
    std::string code;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SourcePath(".")))
        if (entry.path().extension() == ".cpp" && !entry.path().string().starts_with(SourcePath("./tests/")))
            code += ReadWholeFile(entry.path().string()).value_or("");
    return code;
}

DataFolder::DataFolder() : path_(std::filesystem::temp_directory_path() / "ktz-test-XXXXXX") {
    if (!mkdtemp(path_.data())) std::abort();
    std::filesystem::current_path(path_);
    SetCurrentDirectory(FromUtf8(path_));
}

DataFolder::~DataFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

FullDisk::FullDisk(rlim_t bytes) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit limit{bytes, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
}

FullDisk::~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &before_);
}
