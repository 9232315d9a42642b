// Puts together what two stations have made of the same file, part by part.
#pragma once

#include <map>
#include <string>
#include <vector>

// A region, an icon, a line: whatever operators know by a name.
struct FilePart {
    std::string name;
    std::string content;
};

// The parts that both stations have changed. The operator chooses between the two versions of them.
class Disputes {
public:
    // Whether our version counts. Without his answer it does for now, and he is to be asked.
    bool TakeOurs(const std::string& name, const std::string& theirs);

    bool AreOpen() const { return !open_.empty(); }
    std::string List() const;  // the names, each on a line of its own behind an empty one
    void Settle(bool takeOurs);

private:
    using Version = std::pair<std::string, std::string>;  // the part's name, and what they have made of it
    std::map<Version, bool> answers_;
    std::vector<Version> open_;
};

// The folders of the three versions, with their slash: what the server had when our change began, the data folder, and
// what the server has now. The merged file takes the place of the last.
struct FileVersions {
    std::string before, ours, theirs;
};

// False when one of the versions cannot be read, or the merged one not written.
using FileMerger = bool (*)(const std::string& name, const FileVersions& versions, Disputes& disputes);

// Namesakes are different icons; of two regions with the same name only one can stay.
enum class Namesakes { Allowed, Forbidden };

struct PickedPart {
    bool ours = false;
    size_t index = 0;  // in that version
};

// The merged version: theirs, with what we have added, changed and deleted.
std::vector<PickedPart> MergeParts(const std::vector<FilePart>& before, const std::vector<FilePart>& ours,
                                   const std::vector<FilePart>& theirs, Namesakes namesakes, Disputes& disputes);

// Mergers of plain files.
bool MergeWholeFile(const std::string& name, const FileVersions& versions, Disputes& disputes);
bool MergeNamedLines(const std::string& name, const FileVersions& versions, Disputes& disputes);  // "name,..."
// The same for a list that the stations keep: a server that has lost its copy gets ours.
bool MergeKeptLines(const std::string& name, const FileVersions& versions, Disputes& disputes);
bool MergeNumberedLines(const std::string& name, const FileVersions& versions, Disputes& disputes);
bool MergeAddressLines(const std::string& name, const FileVersions& versions,
                       Disputes& disputes);  // "address user ..."

// The same for a file that can be cut into its parts: put together again, their contents are the file.
using FileCutter = std::vector<FilePart> (*)(const std::string& content);
bool MergeCutFile(const std::string& name, const FileVersions& versions, Disputes& disputes, FileCutter cut);
