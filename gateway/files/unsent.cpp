// Keeps the list of changed files, and asks the operator what is to become of them.
#include "gateway/files/unsent.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/exchange.h"
#include "gateway/files/server_file_table.h"
#include "gateway/files/transfers.h"
#include "gateway/protocol.h"
#include "model/login_state.h"
#include "model/network_config.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"
#include "shell/view/operator_notes.h"

namespace {

using Names = std::vector<std::string>;

constexpr char kListFile[] = "unsent.txt", kSentFolder[] = "sent/";

struct UnsentList {
    std::string owner;
    Names names;
};

std::string gOwner;  // who logged in last
Names gSameAsOnServer;
Names gLeftOver;     // what the list held then
int gQuestions = 0;  // that are open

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

void RemoveUnsent(const Names& names) {
    for (const std::string& name : names) {
        DeleteFile(kSentFolder + name);
        if (!StaysBetweenLogins(name)) DeleteFile(kBeforeFolder + name);
    }
    UnsentList list = ReadList();
    Remove(list.names, names);
    WriteList(list);
}

std::string OneToALine(const Names& lines) {
    std::string text = "\n";
    for (const std::string& line : lines) text += "\n" + line;
    return text;
}

// As the operator knows them.
std::string ContentsOf(const Names& files) {
    Names contents;
    for (const std::string& file : files)
        if (const std::string name = GroupOfFile(file).description; !Holds(contents, name)) contents.push_back(name);
    return OneToALine(contents);
}

// 0 when the program ends before the operator has answered.
int Ask(const std::string& question, UINT buttons = MB_YESNO) {
    ++gQuestions;
    const int answer = MessageBox(gMainWindow, question, Translate("Save on the server"), buttons | MB_ICONQUESTION);
    --gQuestions;
    return answer;
}

// The files, the server's copies of them and the list all get the same ending.
void PutAside(const UnsentList& list) {
    std::string ending = ".unsent";
    const auto isTaken = [&](const std::string& name) {
        return FileExists(name + ending) || FileExists(kBeforeFolder + name + ending);
    };
    for (int number = 2; isTaken(kListFile) || std::ranges::any_of(list.names, isTaken); ++number)
        ending = Format(".%d.unsent", number);

    Names putAside;
    for (const std::string& name : list.names) {
        DeleteFile(kSentFolder + name);
        MoveFile(kBeforeFolder + name, kBeforeFolder + name + ending);
        if (!MoveFile(name, name + ending)) continue;
        putAside.push_back(GroupOfFile(name).description + ": " + name + ending);
        // The organisation's lists that stay here are in use: without the bus lines nobody is told of a late bus.
        const FileSyncEntry* row = FindServerFile(name);
        if (row && !row->deletedAtLogout && !(row->flags & kOwnFile))
            for (const std::string& path : {name, kBeforeFolder + name}) CopyFile(name + ending, path);
    }
    MoveFile(kListFile, kListFile + ending);
    if (putAside.empty()) return;
    const std::string text =
        Format(Translate("Changes of %s never reached the server. They are kept in these files:"), list.owner);
    PostMainWindowText(text + OneToALine(putAside), MB_ICONEXCLAMATION);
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

void AddUnsent(const Names& names) {
    Remove(gSameAsOnServer, names);
    UnsentList list = ReadList();
    const size_t before = list.names.size();
    for (const std::string& name : names)
        if (!Holds(list.names, name) && IsExchangeableFile(name)) list.names.push_back(name);
    if (list.names.size() > before) WriteList(list);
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

bool WasSameAsOnServer(const std::string& name) {
    return Holds(gSameAsOnServer, name);
}

bool IsSameAsOnServer(const std::string& name) {
    return gGatewayLoggedIn && WasSameAsOnServer(name);
}

void MarkServerFileChanged(const std::string& name) {
    if (!HasServerFileArrived(name)) return;
    Names members = FilesThatBelongWith(ServerFileName(name));
    std::erase_if(members, std::not_fn(HasServerFileArrived));
    for (const std::string& member : members)
        if (!IsUnsent(member)) NoteServerCopy(member, ReadWholeFile(member).value_or(""));
    AddUnsent(members);
    std::ranges::for_each(members, OutdateUpload);
}

void MarkServerFileEdited(const std::string& name, const std::string& shown) {
    const bool wasUnsent = IsUnsent(name);
    MarkServerFileChanged(name);
    if (!wasUnsent) NoteServerCopy(name, shown);
}

void ClaimUnsentFiles(const std::string& organisation, const std::string& user) {
    FinishExchange();
    const UnsentList list = ReadList();
    gSameAsOnServer.clear();
    if (std::exchange(gOwner, organisation + "," + user) != organisation + "," + user) DropUploads();
    if (list.owner != gOwner) PutAside(list);
    gLeftOver = list.owner == gOwner && !list.names.empty() ? list.names : TakeBack();
}

void OfferFilesLeftUnsent(bool ask) {
    const Names names = gLeftOver;
    // The link may have been lost and come back while the operator is still thinking about an earlier question.
    if (names.empty() || gQuestions > 0) return;
    std::ranges::for_each(names, RefreshServerFile);  // what others have changed since holds while he is asked
    if (ask && Ask(Translate("These files were changed here and have not reached the server. Send them now?") +
                   ContentsOf(names)) != IDYES)
        return;
    UploadChangedFiles(names);
}

bool SaveChangedFilesOnServer(bool atLogout) {
    Names names = ReadList().names, dropped;
    std::erase_if(names, IsUploadQueued);
    std::erase_if(names, std::not_fn(HasServerFileArrived));
    while (!names.empty() && gGatewayLoggedIn) {
        const FileGroup group = GroupOfFile(names.front());
        Names members;
        for (const std::string& name : names)
            if (GroupOfFile(name).description == group.description) members.push_back(name);
        Remove(names, members);
        const int answer =
            Ask(Format(Translate("Save %s on the server?"), group.description), atLogout ? MB_YESNOCANCEL : MB_YESNO);
        if (answer == IDCANCEL) return false;
        if (answer == IDYES) UploadChangedFiles(members);
        if (answer == IDNO && atLogout) dropped.insert(dropped.end(), members.begin(), members.end());
    }
    RemoveUnsent(dropped);
    return true;
}

void ReportUnsentFiles() {
    Names names = ReadList().names;
    for (const std::string& name : FilesLeftToUpload()) names.push_back(name);
    if (names.empty()) return;
    const std::string text =
        Translate("These files could not be stored on the server. They stay here until your next log-in:");
    MessageBox(gMainWindow, text + ContentsOf(names), Translate("Save on the server"), MB_ICONEXCLAMATION);
}
