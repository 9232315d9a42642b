// Reads and writes the file of the fixed messages.
#include "unitcommands/dispatch/message_list.h"

#include "base/files.h"
#include "base/scan.h"
#include "gateway/server_files.h"

std::vector<std::string> ReadMessageList() {
    std::vector<std::string> texts = ReadTextLines(kMessageListFile).value_or(std::vector<std::string>{});
    while (!texts.empty() && texts.back().empty()) texts.pop_back();
    for (std::string& text : texts) {
        int start = 0;
        Scan(text, "%*d,%n", start);
        if (start == 0) Scan(text, "%*d: %n", start);  // the form of older lists
        text.erase(0, size_t(start));
    }
    return texts;
}

bool WriteMessageList(const std::vector<std::string>& texts) {
    std::vector<std::string> lines;
    for (const std::string& text : texts) lines.push_back(Format("%01d,%s", lines.size(), text));
    MarkServerFileChanged(kMessageListFile);
    return WriteTextLines(kMessageListFile, lines);
}
