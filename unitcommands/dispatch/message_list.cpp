// Reads and writes the file of the fixed messages.
#include "unitcommands/dispatch/message_list.h"

#include "base/files.h"
#include "base/scan.h"
#include "gateway/server_files.h"
#include "platform/file.h"

namespace {

using Texts = std::vector<std::string>;

Texts TextsOf(const std::string& path) {
    Texts texts = LinesOf(path);
    while (!texts.empty() && texts.back().empty()) texts.pop_back();
    for (std::string& text : texts) {
        int start = 0;
        Scan(text, "%*d,%n", start);
        if (start == 0) Scan(text, "%*d: %n", start);  // the form of older lists
        text.erase(0, size_t(start));
    }
    return texts;
}

std::string FileOf(const Texts& texts) {
    std::string lines;
    for (size_t i = 0; i < texts.size(); ++i) lines += Format("%01d,%s\r\n", i, texts[i]);
    return lines;
}

// What two stations have added stands one behind the other, with new numbers.
bool MergeMessages(const std::string& file, const FileVersions& versions, Disputes& disputes) {
    const auto read = [&](const std::string& folder) {
        std::vector<FilePart> parts;
        for (const std::string& text : TextsOf(folder + file)) parts.push_back({text, text});
        return parts;
    };
    const std::vector<FilePart> ours = read(versions.ours), theirs = read(versions.theirs);
    Texts texts;
    for (const auto [isOurs, i] : MergeParts(read(versions.before), ours, theirs, Namesakes::Allowed, disputes))
        texts.push_back((isOurs ? ours : theirs)[i].content);
    return ReplaceFile(versions.theirs + file, FileOf(texts));
}

}  // namespace

Texts ReadMessageList() {
    return TextsOf(kMessageListFile);
}

bool WriteMessageList(const Texts& texts, const Texts& shown) {
    MarkServerFileEdited(kMessageListFile, FileOf(shown));
    return ReplaceFile(kMessageListFile, FileOf(texts));
}

void RegisterMessageList() {
    SetServerFileMerger(kMessageListFile, MergeMessages);
}
