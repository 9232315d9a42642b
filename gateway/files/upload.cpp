// Sends files to the server, one at a time, each until the server has said what became of it.
#include <algorithm>
#include <deque>
#include <optional>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/server_file_table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/link.h"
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

// A table must not reach the server without its heap file.
void GiveUpRunning() {
    ReportNotStored(gRunning->name);
    for (const std::string& name : FilesThatBelongWith(gRunning->name))
        if (!EqualsNoCase(name, gRunning->name))
            std::erase_if(gWaiting, [&](const Upload& upload) { return EqualsNoCase(upload.name, name); });
    gRunning.reset();
}

}  // namespace

void SendFile(const std::string& name, uint8_t flags, const std::string& content, bool isWhole) {
    gWaiting.push_back({name, name, flags, content, !isWhole, true});
}

void SendFileAs(const std::string& name, const std::string& serverName, uint8_t flags, std::string content) {
    OutdateUpload(name);
    std::erase_if(gWaiting, [&](const Upload& other) {
        return EqualsNoCase(other.name, name) && EqualsNoCase(other.serverName, serverName);
    });
    gWaiting.push_back({name, serverName, flags, std::move(content)});
}

bool IsFileBeingSent(const std::string& name) {
    const auto about = [&](const Upload& upload) { return EqualsNoCase(upload.name, name); };
    return (gRunning && about(*gRunning)) || std::ranges::any_of(gWaiting, about);
}

void ReportNotStored(const std::string& name) {
    PostMainWindowText(Format(Translate("The server has not stored %s"), FileTitle(name)), kFailureMessage);
}

bool IsLastStateBeingSent(const std::string& name) {
    const auto current = [&](const Upload& upload) { return !upload.outdated && EqualsNoCase(upload.name, name); };
    return (gRunning && current(*gRunning)) || std::ranges::any_of(gWaiting, current);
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

void ForgetUploads() {
    if (gRunning) gWaiting.push_front(*gRunning);
    gRunning.reset();
    std::erase_if(gWaiting, [](const Upload& upload) { return IsUnsent(upload.name); });
}

std::vector<std::string> FilesBeingSent() {
    std::vector<std::string> names;
    if (gRunning) names.push_back(gRunning->name);
    for (const Upload& upload : gWaiting) names.push_back(upload.name);
    return names;
}

void DropUploads() {
    for (const Upload& upload : std::exchange(gWaiting, {})) ReportNotStored(upload.name);
}
