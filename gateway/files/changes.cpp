// What follows a change of a server file: it is marked, and sent at once or when the operator agrees.
#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/exchange.h"
#include "gateway/files/server_file_table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/protocol.h"
#include "gateway/server_files.h"
#include "model/login_state.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"

namespace {

using Names = std::vector<std::string>;

int gQuestions = 0;  // that are open

// False when the file will not be sent.
bool Send(const std::string& name, const std::string& otherName, uint8_t flags) {
    if (!gGatewayLoggedIn) return false;
    const std::string serverName = ServerFileName(otherName.empty() ? FileNamePart(name) : otherName);
    std::optional<std::string> content = ReadWholeFile(name);
    // The end of the log-in deletes such a file, and the link may be lost before the server has it.
    const bool kept = IsKeptOnServer(name) && EqualsNoCase(name, serverName), stays = StaysBetweenLogins(name);
    const bool shared = kept && IsSharedFile(name) && HasServerFileArrived(name);
    if (shared && stays && content) AddUnsent({name});
    if (shared && IsUnsent(name)) {
        ExchangeFile(name);
        return true;
    }
    // A table that was emptied has no file; the server must not keep the old one.
    if (!content && !FileExists(name) && ((kept && !stays) || IsUnsent(name))) content = "";
    if (!content || !IsExchangeableFile(serverName) || (kept && !HasServerFileArrived(name))) {
        ReportNotStored(name);
        return false;
    }
    if (kept) AddUnsent({name});
    SendFileAs(name, serverName, flags, std::move(*content));
    return true;
}

// As the operator knows them, each on a line of its own.
std::string TitlesOf(const Names& files) {
    std::string text = "\n";
    std::set<std::string> known;
    for (const std::string& file : files)
        if (const std::string name = FileTitle(file); known.insert(ToLowerCase(name)).second) text += "\n" + name;
    return text;
}

// 0 when the program ends before the operator has answered.
int Ask(const std::string& question, UINT buttons = MB_YESNO) {
    ++gQuestions;
    const int answer = MessageBox(gMainWindow, question, Translate("Save on the server"), buttons | MB_ICONQUESTION);
    --gQuestions;
    return answer;
}

}  // namespace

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

void QueueFileUploadAs(const std::string& name, const std::string& serverName) {
    Send(name, serverName, 0);
}

void QueueFileUpload(const std::string& name) {
    Send(name, "", kOwnFile);
}

void UploadChangedFiles(const Names& names) {
    std::set<std::string> left;
    for (const std::string& name : names) left.insert(ToLowerCase(name));
    for (const std::string& name : names) {
        bool sound = true;
        for (const std::string& member : FilesThatBelongWith(name)) {
            const FileSyncEntry* row = FindServerFile(member);
            if (left.erase(ToLowerCase(member)) && sound) sound = Send(member, "", row ? row->flags : 0);
        }
    }
}

bool SaveChangedFilesOnServer(bool atLogout) {
    Names names = UnsentFiles(), dropped;
    std::erase_if(names, IsUploadQueued);
    std::erase_if(names, std::not_fn(HasServerFileArrived));
    while (!names.empty() && gGatewayLoggedIn) {
        const std::string what = FileTitle(names.front());
        const auto isOther = [&](const std::string& name) { return FileTitle(name) != what; };
        Names members = names;
        std::erase_if(members, isOther);
        std::erase_if(names, std::not_fn(isOther));
        const int answer = Ask(Format(Translate("Save %s on the server?"), what), atLogout ? MB_YESNOCANCEL : MB_YESNO);
        if (answer == IDCANCEL) return false;
        if (answer == IDYES) UploadChangedFiles(members);
        if (answer == IDNO && atLogout) dropped.insert(dropped.end(), members.begin(), members.end());
    }
    RemoveUnsent(dropped);
    return true;
}

void OfferFilesLeftUnsent(Names names, bool ask) {  // a copy: another log-in may begin while he is asked
    // The link may have been lost and come back while the operator is still thinking about an earlier question.
    if (names.empty() || gQuestions > 0) return;
    std::ranges::for_each(names, RefreshServerFile);  // what others have changed since holds while he is asked
    if (ask && Ask(Translate("These files were changed here and have not reached the server. Send them now?") +
                   TitlesOf(names)) != IDYES)
        return;
    UploadChangedFiles(names);
}

void ReportUnsentFiles() {
    Names names = UnsentFiles();
    for (const std::string& name : FilesBeingSent()) names.push_back(name);
    if (names.empty()) return;
    const std::string text =
        Translate("These files could not be stored on the server. They stay here until your next log-in:");
    MessageBox(gMainWindow, text + TitlesOf(names), Translate("Save on the server"), MB_ICONEXCLAMATION);
}
