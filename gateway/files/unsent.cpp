// Keeps the list of changed files, and the copies by which their changes can be told.
#include "gateway/files/unsent.h"

#include <algorithm>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/server_file_table.h"
#include "gateway/protocol.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"

namespace {

using Names = std::vector<std::string>;

constexpr char kListFile[] = "unsent.txt", kSentFolder[] = "sent/";

struct UnsentList {
    std::string owner;
    Names names;
};

std::string gOwner;     // who logged in last
Names gSameAsOnServer;  // when last heard of, also after the log-in

bool Holds(const Names& names, const std::string& name) {
    return std::ranges::any_of(names, [&](const std::string& other) { return EqualsNoCase(other, name); });
}

void Remove(Names& names, const Names& unwanted) {
    std::erase_if(names, [&](const std::string& name) { return Holds(unwanted, name); });
}

UnsentList ReadList(const std::string& path = kListFile) {
    Names lines = LinesOf(path);
    if (lines.empty()) return {gOwner.empty() ? gNetworkConfig.organisation + "," + gNetworkConfig.user : gOwner, {}};
    UnsentList list{lines.front(), {}};
    std::copy_if(lines.begin() + 1, lines.end(), std::back_inserter(list.names), IsExchangeableFile);
    return list;
}

bool WriteList(UnsentList list) {
    if (list.names.empty()) return DeleteFile(kListFile);
    list.names.insert(list.names.begin(), list.owner);
    if (WriteTextLines(kListFile, list.names)) return true;
    NoteNotWritten(kListFile);
    return false;
}

void Keep(const std::string& folder, const std::string& name, const std::string& content) {
    CreateDirectory(folder);
    if (!ReplaceFile(folder + name, content, AccessToServerFile(name))) NoteNotWritten(name);
}

// The files, the server's copies of them and the list all get the same ending.
void PutAside(const UnsentList& list) {
    std::string ending = ".unsent";
    const auto isTaken = [&](const std::string& name) {
        return FileExists(name + ending) || FileExists(kBeforeFolder + name + ending);
    };
    for (int number = 2; isTaken(kListFile) || std::ranges::any_of(list.names, isTaken); ++number)
        ending = Format(".%d.unsent", number);

    std::string putAside;
    for (const std::string& name : list.names) {
        DeleteFile(kSentFolder + name);
        MoveFile(kBeforeFolder + name, kBeforeFolder + name + ending);
        if (!MoveFile(name, name + ending)) continue;
        putAside += "\n" + FileTitle(name) + ": " + name + ending;
        // The organisation's lists that stay here are in use: without the bus lines nobody is told of a late bus.
        const FileSyncEntry* row = FindServerFile(name);
        if (row && !row->deletedAtLogout && !(row->flags & kOwnFile))
            for (const std::string& path : {name, kBeforeFolder + name}) CopyFile(name + ending, path);
    }
    MoveFile(kListFile, kListFile + ending);
    if (putAside.empty()) return;
    const std::string text =
        Format(Translate("Changes of %s never reached the server. They are kept in these files:"), list.owner);
    PostMainWindowText(text + "\n" + putAside, MB_ICONEXCLAMATION);
}

// His own regions, icons, shapes and texts. His options, and what belongs to the organisation, may be newer by now.
bool IsDrawn(const std::string& name) {
    return IsSharedFile(name) && (name.starts_with("alerts.") || name.starts_with("client."));
}

// What this operator had drawn when somebody else's log-in put it aside. Of a group that is not whole, nothing comes:
// a file that is missing would stand for a table that he has emptied.
Names TakeBack() {
    for (const std::string& aside : FindFiles(Format("%s*.unsent", kListFile))) {
        const std::string ending = aside.substr(std::size(kListFile) - 1);
        const auto isThere = [&](const std::string& name) {
            const auto before = ReadWholeFile(kBeforeFolder + name + ending);
            return before && (before->empty() || FileExists(name + ending));
        };
        UnsentList list = ReadList(aside);
        std::erase_if(list.names, [&](const std::string& name) {
            return !IsDrawn(name) || !std::ranges::all_of(FilesThatBelongWith(name), isThere);
        });
        if (list.owner != gOwner || list.names.empty()) continue;
        for (const std::string& name : list.names)
            for (const std::string& path : {name, kBeforeFolder + name}) {
                DeleteFile(path);
                if (FileExists(path + ending) && !CopyFile(path + ending, path)) return {};
            }
        if (!WriteList(list)) return {};
        DeleteFile(aside);
        return list.names;
    }
    return {};
}

}  // namespace

bool IsUnsent(const std::string& name) {
    return Holds(ReadList().names, name);
}

Names UnsentFiles() {
    return ReadList().names;
}

void AddUnsent(const Names& names) {
    Remove(gSameAsOnServer, names);
    UnsentList list = ReadList();
    const size_t before = list.names.size();
    for (const std::string& name : names)
        if (!Holds(list.names, name) && IsExchangeableFile(name)) list.names.push_back(name);
    if (list.names.size() > before) WriteList(list);
}

void RemoveUnsent(const Names& names) {
    UnsentList list = ReadList();
    Remove(list.names, names);
    // The copies are deleted last: without them, a file that is still listed would seem changed at another station too.
    if (!WriteList(list) && FileExists(kListFile)) return;
    for (const std::string& name : names) {
        DeleteFile(kSentFolder + name);
        if (!StaysBetweenLogins(name)) DeleteFile(kBeforeFolder + name);
    }
}

void NoteServerCopy(const std::string& name, const std::string& content) {
    Keep(kBeforeFolder, name, content);
    DeleteFile(kSentFolder + name);
}

void NoteSent(const std::string& name, const std::string& content) {
    Keep(kSentFolder, name, content);
}

std::optional<std::string> SentCopy(const std::string& name) {
    return ReadWholeFile(kSentFolder + name);
}

void ConfirmSent(const std::string& name) {
    RemoveUnsent({name});
    NoteSameAsOnServer(name);
}

void NoteSameAsOnServer(const std::string& name) {
    if (!Holds(gSameAsOnServer, name)) gSameAsOnServer.push_back(name);
    if (StaysBetweenLogins(name)) NoteServerCopy(name, ReadWholeFile(name).value_or(""));
}

bool IsSameAsOnServer(const std::string& name) {
    return gGatewayLoggedIn && Holds(gSameAsOnServer, name);
}

Names ClaimUnsentFiles(const std::string& owner) {
    const UnsentList list = ReadList();
    gSameAsOnServer.clear();
    gOwner = owner;
    if (list.owner != gOwner) PutAside(list);
    return list.owner == gOwner && !list.names.empty() ? list.names : TakeBack();
}

void DeleteServerFiles() {
    Names names = FindFiles("*.tlb");
    names.insert(names.end(), {"OrganizationAlerts.adb", "OrganizationAlerts.crd", "OrganizationAlerts.nam",
                               "user.initlb"});  // of earlier log-ins
    for (const FileSyncEntry& row : ServerFileTable())
        if (row.deletedAtLogout) names.emplace_back(row.name);
    // By the texts of the inputs the next start knows an alarm before the server has sent them.
    const auto stays = [](const std::string& name) {
        return IsUnsent(name) || (name.starts_with("switches") && Holds(gSameAsOnServer, name));
    };
    std::erase_if(names, stays);
    for (const std::string& name : names) DeleteFile(name);
}
