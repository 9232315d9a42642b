// Sends files to the server, one at a time, each until the server has said what became of it.
#include <algorithm>
#include <deque>
#include <optional>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/view/messages.h"
#include "unitcomm/network/socket_layer.h"
#include "unitcomm/network/socket_queue.h"

namespace {

// No more of a file waits on the socket, so that a command to a unit need not queue behind all of it.
constexpr size_t kMostPendingBytes = 40960;

struct Upload {
    std::string name;
    std::string serverName;
    uint8_t flags = 0;
};

struct RunningUpload : Upload {
    std::string content;
    size_t offset = 0;
    bool allSent = false;
    bool outdated = false;
};

std::deque<Upload> gWaiting;
std::optional<RunningUpload> gRunning;

void ReportFailure(const std::string& name) {
    PostIncomingMessage(Format(Translate("%s could not be stored on the server"), name), kTransientMessage);
}

void Enqueue(const std::string& name, const std::string& serverName, uint8_t flags) {
    if (!gGatewayLoggedIn) return;
    const Upload upload{name, ServerFileName(serverName.empty() ? FileNamePart(name) : serverName), flags};
    if (!IsExchangeableFile(upload.serverName)) return ReportFailure(name);
    // The end of the log-in deletes such a file, and the link may be lost before the server has it.
    const bool serverFile = FindServerFile(name) || HasExtension(name, ".tlb");
    if (serverFile && EqualsNoCase(name, upload.serverName)) AddUnsent({name});
    OutdateUpload(name);
    const auto same = [&](const Upload& other) {
        return EqualsNoCase(other.name, name) && EqualsNoCase(other.serverName, upload.serverName);
    };
    if (std::ranges::none_of(gWaiting, same)) gWaiting.push_back(upload);
}

void StartNext() {
    while (!gRunning && !gWaiting.empty()) {
        const Upload upload = gWaiting.front();
        gWaiting.pop_front();
        std::optional<std::string> content = ReadWholeFile(upload.name);
        // A table that was emptied has no file; the server must not keep the old one.
        if (!content && IsUnsent(upload.name) && !FileExists(upload.name)) content = "";
        if (content)
            gRunning = RunningUpload{upload, std::move(*content)};
        else
            ReportFailure(upload.name);
    }
}

}  // namespace

void QueueFileUploadAs(const std::string& name, const std::string& serverName) {
    Enqueue(name, serverName, 0);
}

void QueueFileUpload(const std::string& name) {
    Enqueue(name, "", kOwnFile);
}

void UploadChangedFile(const std::string& name) {
    const FileSyncEntry* row = FindServerFile(name);
    Enqueue(name, "", row ? row->flags : 0);
}

bool IsUploadQueued(const std::string& name) {
    const auto same = [&](const Upload& upload) { return EqualsNoCase(upload.name, name); };
    return (gRunning && !gRunning->outdated && same(*gRunning)) || std::ranges::any_of(gWaiting, same);
}

void OutdateUpload(const std::string& name) {
    if (gRunning && EqualsNoCase(gRunning->name, name)) gRunning->outdated = true;
}

void UploadTick() {
    StartNext();
    while (gRunning && !gRunning->allSent && GetSocketPendingBytes(gGatewaySocket) < kMostPendingBytes) {
        SendPacket(FileBlockPacket(gRunning->serverName, gRunning->flags, gRunning->content, gRunning->offset));
        gRunning->offset += kFileBlockSize;
        gRunning->allSent = gRunning->offset >= gRunning->content.size();
    }
}

void HandleFileStored(std::string_view packet) {
    ByteReader body = PacketBody(packet);
    const bool stored = body.Skip(1).U8() == 0;
    if (!gRunning || !EqualsNoCase(ServerFileName(ReadField(body, kFileNameField)), gRunning->serverName)) return;
    if (!stored || !gRunning->allSent)
        ReportFailure(gRunning->name);
    else if (!gRunning->outdated && EqualsNoCase(gRunning->name, gRunning->serverName))
        ConfirmSent(gRunning->name);
    gRunning.reset();
    UploadTick();
}

bool AreUploadsWaiting() {
    return gRunning || !gWaiting.empty();
}

void ForgetUploads() {
    gWaiting.clear();
    gRunning.reset();
}
