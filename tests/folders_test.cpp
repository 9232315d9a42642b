// The lowest folders stand on their own.
#include "tests/support/folders.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>

TEST(Folders, TheGroundIncludesNothingThatStandsOnIt) {
    const std::string include = "#include \"";
    std::set<std::string> below;
    for (const std::string folder : {"platform", "base", "model", "mapengine"}) {
        below.insert(folder);
        for (const auto& entry : std::filesystem::recursive_directory_iterator(SourcePath(folder))) {
            if (!entry.is_regular_file()) continue;
            std::ifstream file(entry.path());
            for (std::string line; std::getline(file, line);) {
                if (!line.starts_with(include)) continue;
                EXPECT_TRUE(below.contains(line.substr(include.size(), line.find('/') - include.size())))
                    << entry.path() << ": " << line;
            }
        }
    }
}
