// The house has floors: a folder includes only what stands below it, and does itself what its headers promise.
#include "tests/support/folders.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <regex>
#include <set>
#include <vector>

namespace {

// From the ground up; README.md has them from the top down. A new folder takes its place in both.
const std::vector<std::string> kFolders = {
    "platform", "base",   "model",  "mapengine", "shell",        "gateway", "mapobjects",  "integration", "unitcomm",
    "alerts",   "tracks", "search", "receivers", "unitcommands", "routes",  "unitreports", "requests",    "app"};

// The rooms of tracks/ in the same way. The files beside them are the vehicle itself; only register.cpp stands on top.
const std::vector<std::string> kRoomsOfTracks = {"list",   "history",  "drawing",   "",     "status",
                                                 "replay", "controls", "locations", "setup"};

void ForEachLine(const std::string& folder, const std::string& extension,
                 const std::function<void(const std::string& file, const std::string& line)>& use) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SourcePath(folder))) {
        if (!entry.is_regular_file() || !entry.path().string().ends_with(extension)) continue;
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);) use(entry.path().string(), line);
    }
}

// The function that begins on this line, which stands at the left edge; empty for none.
std::string FunctionOn(const std::string& line) {
    static const std::regex kFunction(
        R"((?!inline|constexpr|template|static|struct|class|enum|using|typedef|return|else)[A-Za-z][\w:<>,*& ]* [*&]?(?:\w+::)?(\w+)\(.*)");
    std::smatch parts;
    return std::regex_match(line, parts, kFunction) ? parts[1].str() : "";
}

}  // namespace

TEST(Folders, EachIncludesOnlyWhatStandsBelowIt) {
    const std::string include = "#include \"";
    std::set<std::string> below;
    for (const std::string& folder : kFolders) {
        below.insert(folder);
        ForEachLine(folder, "", [&](const std::string& file, const std::string& line) {
            if (!line.starts_with(include)) return;
            EXPECT_TRUE(below.contains(line.substr(include.size(), line.find('/') - include.size())))
                << file << ": " << line;
        });
    }
}

TEST(Folders, TheRoomsOfTracksToo) {
    const auto floorOf = [](const std::string& file) {  // of "list/list.h", or "link.h"
        const std::string room = file.substr(0, file.find('/') + 1);
        return std::ranges::find(kRoomsOfTracks, room.substr(0, room.size() - !room.empty())) - kRoomsOfTracks.begin();
    };
    const std::string include = "#include \"tracks/";
    const size_t root = SourcePath("tracks/").size();
    ForEachLine("tracks", "", [&](const std::string& path, const std::string& line) {
        const std::string file = path.substr(root), included = line.substr(std::min(include.size(), line.size()));
        if (!line.starts_with(include) || file == "register.cpp" || included.starts_with("register.h")) return;
        EXPECT_LT(floorOf(file), std::ssize(kRoomsOfTracks)) << file;
        EXPECT_LE(floorOf(included), floorOf(file)) << file << ": " << line;
    });
}

// Else a header below could promise what only a folder above can do, and the first test would not see it.
TEST(Folders, EachDefinesWhatItsHeadersDeclare) {
    std::map<std::string, std::set<std::string>> definedIn;
    for (const std::string& folder : kFolders)
        ForEachLine(folder, ".cpp", [&](const std::string&, const std::string& line) {
            if (!line.ends_with(';')) definedIn[FunctionOn(line)].insert(folder);
        });
    for (const std::string& folder : kFolders)
        ForEachLine(folder, ".h", [&](const std::string& file, const std::string& line) {
            if (file.ends_with("plugins/api.h")) return;  // the plug-ins define these
            const auto found = definedIn.find(FunctionOn(line));
            if (found == definedIn.end() || found->first.empty() || line.ends_with("{") || line.ends_with("}")) return;
            EXPECT_TRUE(found->second.contains(folder)) << file << ": " << line;
        });
}
