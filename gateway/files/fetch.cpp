// Asks the server for files one by one, and stores each completely or not at all.
#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/view/messages.h"

namespace {

struct Request {
    std::string name;
    uint8_t flags = 0;
};

// Names in these are in lower case.
struct Fetches {
    std::deque<Request> waiting;
    std::optional<Request> asked;
    DWORD lastNews = 0;                            // of the file that was asked for
    std::map<std::string, FileAssembly> arriving;  // the server may also send a file of the table unasked
    std::set<std::string> givenUp;                 // late blocks of these are dropped
    std::set<std::string> read;
};

Fetches gFetches;

bool IsAsked(std::string_view name) {
    return gFetches.asked && EqualsNoCase(gFetches.asked->name, name);
}

void Read(const std::string& name) {
    gFetches.read.insert(ToLowerCase(name));
    RunServerFileReader(name);
}

void AskForNext() {
    while (!gFetches.asked && !gFetches.waiting.empty()) {
        const Request request = gFetches.waiting.front();
        gFetches.waiting.pop_front();
        if (IsUnsent(request.name)) {  // the copy here is newer than the server's
            Read(request.name);
            continue;
        }
        gFetches.asked = request;
        gFetches.lastNews = GetTickCount();
        gFetches.givenUp.erase(ToLowerCase(request.name));
        SendPacket(Packet(PacketType::FileRequest, ByteWriter().CString(request.name).U8(request.flags)));
    }
}

// Ends the wait for the file that was asked for, with whatever the data folder holds now.
void FinishAsked() {
    const std::string name = gFetches.asked->name;
    gFetches.asked.reset();
    gFetches.arriving.erase(ToLowerCase(name));
    Read(name);
    AskForNext();
}

void GiveUpAsked() {
    PostIncomingMessage(Format(Translate("%s did not arrive from the server"), gFetches.asked->name),
                        kTransientMessage);
    gFetches.givenUp.insert(ToLowerCase(gFetches.asked->name));
    FinishAsked();
}

// An empty file stands for none: that is how a table that was emptied here is kept on the server.
void Store(const std::string& name, const std::string& content) {
    if (IsUnsent(name)) return;
    const FileAccess access =
        EqualsNoCase(name, "Validips") ? FileAccess::OwnerOnly : FileAccess::Everyone;  // passwords
    if (content.empty())
        DeleteFile(name);
    else if (!ReplaceFile(name, content, access))
        PostIncomingMessage(Format(Translate("%s could not be written"), name), kTransientMessage);
}

void Enqueue(const std::string& askedName, uint8_t flags) {
    std::string name = ServerFileName(askedName);
    if (!gGatewayLoggedIn || !IsExchangeableFile(name)) return;
    if (const FileSyncEntry* row = FindServerFile(name)) name = row->name;
    if (std::ranges::none_of(gFetches.waiting, [&](const Request& other) { return EqualsNoCase(other.name, name); }))
        gFetches.waiting.push_back({name, flags});
}

}  // namespace

void FetchLoginFiles() {
    for (const FileSyncEntry& row : ServerFileTable())
        if (row.atLogin) Enqueue(std::string(row.name), row.flags);
    AskForNext();
}

void HandleFileBlock(std::string_view packet) {
    const FileBlock block = ParseFileBlock(packet);
    const std::string key = ToLowerCase(block.name);
    const bool asked = IsAsked(key);
    if (!asked && TakeHistoryBlock(block)) return;
    const FileSyncEntry* row = FindServerFile(key);
    if (!asked && (!row || IsUnsent(key) || gFetches.givenUp.contains(key) || block.flags & kNoSuchFile)) return;
    const std::string name = row ? std::string(row->name) : gFetches.asked->name;
    if (asked) gFetches.lastNews = GetTickCount();

    if (block.flags & kNoSuchFile) {
        if (row) Store(name, "");
        return FinishAsked();
    }
    const FileAssembly::State state = gFetches.arriving[key].Add(block);
    if (state == FileAssembly::State::Damaged && asked) GiveUpAsked();
    if (state != FileAssembly::State::Complete) return;
    Store(name, gFetches.arriving[key].Take());
    gFetches.arriving.erase(key);
    if (asked)
        FinishAsked();
    else
        Read(name);
}

void FetchTick() {
    if (gFetches.asked && GetTickCount() - gFetches.lastNews >= kFetchTimeoutMs) GiveUpAsked();
    AskForNext();
}

bool AreFetchesWaiting() {
    return gFetches.asked || !gFetches.waiting.empty();
}

bool WasServerFileRead(const std::string& name) {
    return gFetches.read.contains(ToLowerCase(name));
}

void ForgetFetches() {
    gFetches = {};
}

bool IsFileBeingFetched(const std::string& path) {
    return gFetches.asked && IsAsked(FileNamePart(path));
}

void RequestServerFile(const std::string& name) {
    Enqueue(name, 0);
}

void RequestServerFileEx(const std::string& name) {
    Enqueue(name, kOwnFile);
}

void RequestTemperatureText() {
    RequestServerFile("temperature.text");
}

// Ahead of all that waits: until it is read, the vehicles' events are neither recorded nor shown as alarms.
void RequestEventManagement() {
    RequestServerFile(kEventManagementFile);
    std::ranges::stable_partition(gFetches.waiting,
                                  [&](const Request& request) { return request.name == kEventManagementFile; });
}

void RequestSavedMessages() {
    RequestServerFile("SavedMessages.dat");
}

void RequestOrgAlertCircles() {
    RequestServerFile("orgAlerts.circle");
}
