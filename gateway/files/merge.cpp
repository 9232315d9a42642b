// The merge of three versions, and the plain files that it knows.
#include "gateway/files/merge.h"

#include <algorithm>
#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "gateway/protocol.h"
#include "platform/file.h"

namespace {

using Indexes = std::vector<size_t>;

// Where each name stands.
std::map<std::string, Indexes> IndexNames(const std::vector<FilePart>& parts) {
    std::map<std::string, Indexes> names;
    for (size_t i = 0; i < parts.size(); ++i) names[parts[i].name].push_back(i);
    return names;
}

using Contents = std::multiset<std::string>;

Contents ContentsOf(const std::vector<FilePart>& parts, const Indexes& indexes) {
    Contents contents;
    for (const size_t i : indexes) contents.insert(parts[i].content);
    return contents;
}

bool Remove(Contents& contents, const std::string& content) {
    const auto found = contents.find(content);
    if (found == contents.end()) return false;
    contents.erase(found);
    return true;
}

std::vector<FilePart> CutLines(const std::string& content, std::string (*nameOf)(const std::string& line, size_t i)) {
    std::vector<FilePart> parts;
    std::string_view rest = content;
    for (std::string line; ReadTextLine(rest, line);) parts.push_back({nameOf(line, parts.size()), line + "\r\n"});
    return parts;
}

}  // namespace

bool Disputes::TakeOurs(const std::string& name, const std::string& theirs) {
    const Version version(name, theirs);
    if (const auto answer = answers_.find(version); answer != answers_.end()) return answer->second;
    open_.push_back(version);
    return true;
}

std::string Disputes::List() const {
    constexpr size_t kMostShown = 20;
    std::string text = "\n";
    for (size_t i = 0; i < std::min(open_.size(), kMostShown); ++i) text += "\n" + open_[i].first;
    return open_.size() > kMostShown ? Format("%s\n... (%d)", text, open_.size()) : text;
}

void Disputes::Settle(bool takeOurs) {
    for (const Version& version : open_) answers_[version] = takeOurs;
    open_.clear();
}

std::vector<PickedPart> MergeParts(const std::vector<FilePart>& before, const std::vector<FilePart>& ours,
                                   const std::vector<FilePart>& theirs, Namesakes namesakes, Disputes& disputes) {
    auto beforeNames = IndexNames(before), ourNames = IndexNames(ours), theirNames = IndexNames(theirs);
    std::vector<PickedPart> merged;
    std::set<std::string> done;
    const auto pick = [&](bool fromOurs, const Indexes& indexes) {
        for (const size_t i : indexes) merged.push_back({fromOurs, i});
    };
    const auto mergeName = [&](const std::string& name) {
        if (!done.insert(name).second) return;
        const Indexes &our = ourNames[name], &their = theirNames[name];
        Contents was = ContentsOf(before, beforeNames[name]);
        const Contents weHave = ContentsOf(ours, our), theyHave = ContentsOf(theirs, their);
        if (was == weHave || weHave == theyHave) return pick(false, their);
        if (was == theyHave) return pick(true, our);

        const bool single = was.size() <= 1 && weHave.size() <= 1 && theyHave.size() <= 1 && !name.empty();
        if (namesakes == Namesakes::Forbidden || (single && !was.empty())) {
            const bool takeOurs = disputes.TakeOurs(name, their.empty() ? "" : theirs[their[0]].content);
            return pick(takeOurs, takeOurs ? our : their);
        }
        // Theirs without those that we have deleted, and then those that only we have added.
        Contents deleted = was, added = weHave;
        for (const std::string& content : weHave) Remove(deleted, content);
        for (const std::string& content : was) Remove(added, content);
        Contents addedByThem = theyHave;
        for (const std::string& content : was) Remove(addedByThem, content);
        for (const std::string& content : addedByThem) Remove(added, content);
        for (const size_t i : their)
            if (!Remove(deleted, theirs[i].content)) merged.push_back({false, i});
        for (const size_t i : our)
            if (Remove(added, ours[i].content)) merged.push_back({true, i});
    };
    for (const FilePart& part : theirs) mergeName(part.name);
    for (const FilePart& part : ours) mergeName(part.name);
    return merged;
}

bool MergeCutFile(const std::string& name, const FileVersions& versions, Disputes& disputes, FileCutter cut) {
    const auto partsIn = [&](const std::string& folder) { return cut(ReadWholeFile(folder + name).value_or("")); };
    const std::vector<FilePart> ours = partsIn(versions.ours), theirs = partsIn(versions.theirs);
    std::string content;
    for (const auto [isOurs, i] : MergeParts(partsIn(versions.before), ours, theirs, Namesakes::Forbidden, disputes))
        content += (isOurs ? ours : theirs)[i].content;
    return ReplaceFile(versions.theirs + name, content, AccessToServerFile(name));
}

bool MergeWholeFile(const std::string& name, const FileVersions& versions, Disputes& disputes) {
    const auto read = [&](const std::string& folder) { return ReadWholeFile(folder + name).value_or(""); };
    const std::string before = read(versions.before), ours = read(versions.ours), theirs = read(versions.theirs);
    if (ours == before || ours == theirs || (theirs != before && !disputes.TakeOurs(name, theirs))) return true;
    return ReplaceFile(versions.theirs + name, ours, AccessToServerFile(name));
}

bool MergeNamedLines(const std::string& name, const FileVersions& versions, Disputes& disputes) {
    return MergeCutFile(name, versions, disputes, [](const std::string& content) {
        return CutLines(content, [](const std::string& line, size_t) { return line.substr(0, line.find(',')); });
    });
}

bool MergeKeptLines(const std::string& name, const FileVersions& versions, Disputes& disputes) {
    if (ReadWholeFile(versions.theirs + name).value_or("").empty())
        return ReplaceFile(versions.theirs + name, ReadWholeFile(versions.ours + name).value_or(""));
    return MergeNamedLines(name, versions, disputes);
}

bool MergeNumberedLines(const std::string& name, const FileVersions& versions, Disputes& disputes) {
    return MergeCutFile(name, versions, disputes, [](const std::string& content) {
        return CutLines(content, [](const std::string&, size_t i) { return std::to_string(i + 1); });
    });
}

bool MergeAddressLines(const std::string& name, const FileVersions& versions, Disputes& disputes) {
    return MergeCutFile(name, versions, disputes, [](const std::string& content) {
        return CutLines(content, [](const std::string& line, size_t) {
            const size_t address = line.find(' ');
            return line.substr(0, address == line.npos ? address : line.find(' ', address + 1));
        });
    });
}
