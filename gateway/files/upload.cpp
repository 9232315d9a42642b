// Sends files to the server, one at a time, each until the server has said what became of it.
#include <algorithm>
#include <deque>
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
#include "gateway/link.h"
#include "gateway/server_files.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "platform/socket_queue.h"
#include "shell/view/operator_notes.h"

namespace {

// No more of a file waits on the socket, so that a command to a unit need not queue behind all of it.
constexpr size_t kMostPendingBytes = 40960;

// The content is taken when the file is queued, so that a table and its heap file leave in one and the same state.
struct Upload {
    std::string name;
    std::string serverName;
    uint8_t flags = 0;
    std::string content = {};
    bool outdated = false;   // the file here is another one
    bool exchanged = false;  // the exchange confirms its files together
};

struct RunningUpload : Upload {
    size_t offset = 0;
    bool allQueued = false;
    std::optional<DWORD> leftAt = {};  // when the socket had taken its last block
};

std::deque<Upload> gWaiting;
std::optional<RunningUpload> gRunning;

bool IsAbout(const Upload& upload, const std::string& name) {
    return EqualsNoCase(upload.name, name);
}

// False when the file will not be sent.
bool Enqueue(const std::string& name, const std::string& serverName, uint8_t flags) {
    if (!gGatewayLoggedIn) return false;
    Upload upload{name, ServerFileName(serverName.empty() ? FileNamePart(name) : serverName), flags};
    std::optional<std::string> content = ReadWholeFile(name);
    // The end of the log-in deletes such a file, and the link may be lost before the server has it.
    const bool kept = IsKeptOnServer(name) && EqualsNoCase(name, upload.serverName), stays = StaysBetweenLogins(name);
    const bool shared = kept && IsSharedFile(name) && HasServerFileArrived(name);
    if (shared && stays && content) AddUnsent({name});
    if (shared && IsUnsent(name)) {
        ExchangeFile(name);
        return true;
    }
    // A table that was emptied has no file; the server must not keep the old one.
    if (!content && !FileExists(name) && ((kept && !stays) || IsUnsent(name))) content = "";
    if (!content || !IsExchangeableFile(upload.serverName) || (kept && !HasServerFileArrived(name))) {
        ReportNotStored(name);
        return false;
    }
    if (kept) AddUnsent({name});
    OutdateUpload(name);
    std::erase_if(gWaiting, [&](const Upload& other) {
        return EqualsNoCase(other.name, name) && EqualsNoCase(other.serverName, upload.serverName);
    });
    upload.content = std::move(*content);
    gWaiting.push_back(std::move(upload));
    return true;
}

// A table must not reach the server without its heap file.
void GiveUpRunning() {
    ReportNotStored(gRunning->name);
    for (const std::string& name : FilesThatBelongWith(gRunning->name))
        if (!EqualsNoCase(name, gRunning->name))
            std::erase_if(gWaiting, [&](const Upload& upload) { return IsAbout(upload, name); });
    gRunning.reset();
}

}  // namespace

void QueueFileUploadAs(const std::string& name, const std::string& serverName) {
    Enqueue(name, serverName, 0);
}

void QueueFileUpload(const std::string& name) {
    Enqueue(name, "", kOwnFile);
}

void UploadChangedFiles(const std::vector<std::string>& names) {
    std::set<std::string> left;
    for (const std::string& name : names) left.insert(ToLowerCase(name));
    for (const std::string& name : names) {
        bool sound = true;
        for (const std::string& member : FilesThatBelongWith(name)) {
            const FileSyncEntry* row = FindServerFile(member);
            if (left.erase(ToLowerCase(member)) && sound) sound = Enqueue(member, "", row ? row->flags : 0);
        }
    }
}

void SendFile(const std::string& name, uint8_t flags, const std::string& content, bool isWhole) {
    gWaiting.push_back({name, name, flags, content, !isWhole, true});
}

bool IsFileBeingSent(const std::string& name) {
    const auto about = [&](const Upload& upload) { return IsAbout(upload, name); };
    return (gRunning && about(*gRunning)) || std::ranges::any_of(gWaiting, about);
}

void ReportNotStored(const std::string& name) {
    PostMainWindowText(Format(Translate("The server has not stored %s"), GroupOfFile(name).description),
                       kFailureMessage);
}

bool IsUploadQueued(const std::string& name) {
    const auto current = [&](const Upload& upload) { return !upload.outdated && IsAbout(upload, name); };
    return IsExchangeWaiting(name) || (gRunning && current(*gRunning)) || std::ranges::any_of(gWaiting, current);
}

void OutdateUpload(const std::string& name) {
    if (gRunning && EqualsNoCase(gRunning->name, name)) gRunning->outdated = true;
    for (Upload& upload : gWaiting) upload.outdated |= EqualsNoCase(upload.name, name);
}

void UploadTick() {
    if (!gGatewayLoggedIn) return;
    if (!gRunning && !gWaiting.empty()) {
        gRunning = RunningUpload{std::move(gWaiting.front())};
        gWaiting.pop_front();
        if (gRunning->exchanged && IsUnsent(gRunning->name)) NoteSent(gRunning->name, gRunning->content);
    }
    while (gRunning && !gRunning->allQueued && GetSocketPendingBytes(gGatewaySocket) < kMostPendingBytes) {
        SendPacket(FileBlockPacket(gRunning->serverName, gRunning->flags, gRunning->content, gRunning->offset));
        gRunning->offset += kFileBlockSize;
        gRunning->allQueued = gRunning->offset >= gRunning->content.size();
    }
}

void CheckUploadAnswer() {
    if (!gRunning || !gRunning->allQueued) return;
    if (!gRunning->leftAt && !HasQueuedSocketData(gGatewaySocket)) gRunning->leftAt = GetTickCount();
    if (gRunning->leftAt && GetTickCount() - *gRunning->leftAt >= kFetchTimeoutMs) GiveUpRunning();
}

void HandleFileStored(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const bool stored = body.Skip(1).U8() == 0;
    if (!gRunning || !EqualsNoCase(ServerFileName(ReadField(body, kFileNameField)), gRunning->serverName)) return;
    const bool sameName = EqualsNoCase(gRunning->name, gRunning->serverName);
    if (!stored || !gRunning->allQueued) {
        GiveUpRunning();
    } else if (sameName && !gRunning->outdated && !gRunning->exchanged) {
        ConfirmSent(gRunning->name);
        // A route may have been saved again since it was queued.
        if (StaysBetweenLogins(gRunning->name) && ReadWholeFile(gRunning->name) != gRunning->content)
            NoteServerCopy(gRunning->name, gRunning->content);
    } else if (sameName && IsUnsent(gRunning->name)) {
        NoteServerCopy(gRunning->name, gRunning->content);
    }
    gRunning.reset();
    UploadTick();
}

bool AreUploadsWaiting() {
    return gRunning || !gWaiting.empty() || AreExchangesWaiting();
}

void ForgetUploads() {
    if (gRunning) gWaiting.push_front(*gRunning);
    gRunning.reset();
    std::erase_if(gWaiting, [](const Upload& upload) { return IsUnsent(upload.name); });
    ForgetExchanges();
}

std::vector<std::string> FilesLeftToUpload() {
    std::vector<std::string> names;
    for (const Upload& upload : gWaiting) names.push_back(upload.name);
    return names;
}

void DropUploads() {
    for (const Upload& upload : std::exchange(gWaiting, {})) ReportNotStored(upload.name);
}
