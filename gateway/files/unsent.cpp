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

UnsentList ReadList() {
    Names lines = LinesOf(kListFile);
    if (lines.empty()) return {gOwner.empty() ? gNetworkConfig.organisation + "," + gNetworkConfig.user : gOwner, {}};
    UnsentList list{lines.front(), {}};
    std::copy_if(lines.begin() + 1, lines.end(), std::back_inserter(list.names), IsExchangeableFile);
    return list;
}

void WriteList(UnsentList list) {
    if (list.names.empty()) {
        DeleteFile(kListFile);
        return;
    }
    list.names.insert(list.names.begin(), list.owner);
    if (!WriteTextLines(kListFile, list.names)) NoteNotWritten(kListFile);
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
    gLeftOver = list.owner == gOwner ? list.names : Names{};
    if (list.owner == gOwner) return;

    Names putAside;
    for (const std::string& name : list.names) {
        std::string kept = name + ".unsent";
        for (int number = 2; FileExists(kept); ++number) kept = Format("%s.%d.unsent", name, number);
        if (MoveFile(name, kept)) putAside.push_back(GroupOfFile(name).description + ": " + kept);
    }
    RemoveUnsent(list.names);
    if (putAside.empty()) return;
    const std::string text =
        Format(Translate("Changes of %s never reached the server. They are kept in these files:"), list.owner);
    PostMainWindowText(text + OneToALine(putAside), MB_ICONEXCLAMATION);
}

void OfferFilesLeftUnsent(bool ask) {
    const Names names = gLeftOver;
    // The link may have been lost and come back while the operator is still thinking about an earlier question.
    if (names.empty() || gQuestions > 0) return;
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
