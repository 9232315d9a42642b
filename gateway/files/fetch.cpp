// Asks the server for files, and stores each completely or not at all.
#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/history_fetch.h"
#include "gateway/files/server_file_table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/unsent.h"
#include "gateway/link.h"
#include "model/login_state.h"
#include "model/login_steps.h"
#include "model/organisation.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/ui/long_work.h"
#include "shell/view/operator_notes.h"

namespace {

constexpr DWORD kRetryMs = 30000;
constexpr size_t kMostAhead = 16;

struct Request {
    std::string name;
    uint8_t flags = 0;
    bool repeated = false;  // its reader has already made do without it
    bool sent = false;      // those that wait may be sent ahead of their turn

    bool Is(std::string_view other, bool isSent) const { return sent == isSent && EqualsNoCase(name, other); }
};

// Names in these are in lower case.
struct Fetches {
    std::deque<Request> waiting;
    std::optional<Request> asked;
    DWORD lastNews = 0;                            // of the file that was asked for
    std::map<std::string, FileAssembly> arriving;  // the server may also send a file of the table unasked
    std::set<std::string> givenUp;                 // late blocks of these are dropped
    DWORD lastFailure = 0;
    std::set<std::string> arrived;
    bool ended = false;  // a log-in; what it has left is old
};

Fetches gFetches;

bool IsAsked(std::string_view name) {
    return gFetches.asked && EqualsNoCase(gFetches.asked->name, name);
}

bool IsWaiting(std::string_view name) {
    return std::ranges::any_of(gFetches.waiting, [&](const Request& other) { return EqualsNoCase(other.name, name); });
}

// Whether the server may hold something under this name that is not here.
bool IsOutstanding(const std::string& name) {
    const std::string key = ToLowerCase(name);
    if (gFetches.arrived.contains(key) || !IsKeptOnServer(name)) return false;
    const FileSyncEntry* row = FindServerFile(name);
    const bool atLogin = row && row->atLogin;
    if (!gGatewayLoggedIn) return gFetches.ended && atLogin && !IsUnsent(name);
    return atLogin || IsAsked(name) || IsWaiting(name) || gFetches.givenUp.contains(key);
}

// A table may have come before the data that belong to it, and is then opened once more.
void Read(const std::string& name) {
    gFetches.arrived.insert(ToLowerCase(name));
    for (const std::string& member : FilesThatBelongWith(name))
        if (gFetches.arrived.contains(ToLowerCase(member))) RunServerFileReader(member);
}

void Send(Request& request) {
    if (!request.sent)
        request.sent =
            SendPacket(Packet(PacketType::FileRequest, ByteWriter().CString(request.name).U8(request.flags)));
}

// The server answers in the order of the requests, so its distance delays all of them only once.
void AskForNext() {
    while (!gFetches.asked && !gFetches.waiting.empty()) {
        const Request request = gFetches.waiting.front();
        gFetches.waiting.pop_front();
        gFetches.givenUp.erase(ToLowerCase(request.name));
        if (IsUnsent(request.name)) {  // the copy here is newer than the server's
            Read(request.name);
            continue;
        }
        gFetches.asked = request;
        gFetches.lastNews = GetTickCount();
        Send(*gFetches.asked);
    }
    for (size_t i = 0; i < std::min(kMostAhead, gFetches.waiting.size()); ++i)
        if (Request& next = gFetches.waiting[i]; !next.sent && !IsUnsent(next.name)) Send(next);
}

// When the answer to a later request comes first, the file that was asked for is waited for again after that one.
void TakeTurnOfAsked(std::string_view name) {
    const auto ahead =
        std::ranges::find_if(gFetches.waiting, [&](const Request& request) { return request.Is(name, true); });
    if (!gFetches.asked || IsAsked(name) || ahead == gFetches.waiting.end()) return;
    std::swap(*gFetches.asked, *ahead);
    gFetches.givenUp.erase(ToLowerCase(name));
}

// Ends the wait for the file that was asked for. Without it the reader makes do with what the data folder holds.
void FinishAsked(bool arrived) {
    const Request request = *std::exchange(gFetches.asked, std::nullopt);
    gFetches.arriving.erase(ToLowerCase(request.name));
    if (arrived) {
        Read(request.name);
    } else {
        gFetches.arrived.erase(ToLowerCase(request.name));  // at an earlier request
        gFetches.givenUp.insert(ToLowerCase(request.name));
        gFetches.lastFailure = GetTickCount();
        if (!request.repeated) RunServerFileReader(request.name);
    }
    AskForNext();
}

void GiveUpAsked() {
    PostMainWindowText(Format(Translate("The server has not sent %s"), FileTitle(gFetches.asked->name)),
                       kFailureMessage);
    FinishAsked(false);
}

// With the whole of its group, whose files must be of one and the same state.
void AskAgainForMissingFiles() {
    for (const std::string& missing : gFetches.givenUp) {
        if (!IsOutstanding(missing)) continue;
        for (const std::string& name : FilesThatBelongWith(missing)) {
            const FileSyncEntry* row = FindServerFile(name);
            gFetches.arrived.erase(ToLowerCase(name));
            if (!IsWaiting(name))
                gFetches.waiting.push_back({row ? std::string(row->name) : name, row ? row->flags : uint8_t{}, true});
        }
    }
}

// An empty file stands for none: that is how a table that was emptied here is kept on the server.
bool Store(const std::string& name, const std::string& content) {
    if (IsUnsent(name)) return true;
    const bool stored =
        content.empty() ? DeleteFile(name) || !FileExists(name) : ReplaceFile(name, content, AccessToServerFile(name));
    if (stored)
        NoteSameAsOnServer(name);
    else if (name.starts_with("switches") && !FileExists(name))  // they say which inputs raise an alarm
        PostMainWindowText(Format(Translate("%s could not be written. Alarms of inputs will not come."), name),
                           kFailureMessage);
    else
        NoteNotWritten(name);
    return stored;
}

void Enqueue(const std::string& askedName, uint8_t flags) {
    std::string name = ServerFileName(askedName);
    if (!gGatewayLoggedIn || !IsExchangeableFile(name)) return;
    if (const FileSyncEntry* row = FindServerFile(name)) name = row->name;
    // The answer to a request that has been sent may be older than what this one is for.
    if (std::ranges::none_of(gFetches.waiting, [&](const Request& request) { return request.Is(name, false); }))
        gFetches.waiting.push_back({name, flags});
}

}  // namespace

void FetchLoginFiles() {
    for (const FileSyncEntry& row : ServerFileTable())
        if (row.atLogin) Enqueue(std::string(row.name), row.flags);
    AskForNext();
}

void TakeFetchedBlock(const FileBlock& block) {
    const std::string key = ToLowerCase(block.name);
    TakeTurnOfAsked(key);
    const bool asked = IsAsked(key);
    if (!asked && TakeHistoryBlock(block)) return;
    const FileSyncEntry* row = FindServerFile(key);
    const bool staysHere = !row || !row->deletedAtLogout;
    const bool isMissing = block.flags & kNoSuchFile || (staysHere && block.fileSize == 0);
    if (!asked && (!row || IsUnsent(key) || gFetches.givenUp.contains(key) || isMissing)) return;
    const std::string name = row ? std::string(row->name) : gFetches.asked->name;
    if (asked) gFetches.lastNews = GetTickCount();

    // A server that has lost a list which the stations keep takes it from none of them.
    if (isMissing) return FinishAsked((staysHere && !(row && row->flags & kOwnFile)) || Store(name, ""));
    const FileAssembly::State state = gFetches.arriving[key].Add(block);
    if (state == FileAssembly::State::Damaged && asked) GiveUpAsked();
    if (state != FileAssembly::State::Complete) return;
    const std::string content = gFetches.arriving[key].Take();
    gFetches.arriving.erase(key);
    if (asked) return FinishAsked(Store(name, content));
    if (content == ReadWholeFile(name)) return;  // a file that comes twice is no news
    RunStep(SaveWorkStep::Objects);              // what has been deleted may still be in the file
    if (!IsUnsent(name) && Store(name, content)) Read(name);
}

void FetchTick() {
    if (gFetches.asked && GetTickCount() - gFetches.lastNews >= kFetchTimeoutMs) GiveUpAsked();
    if (!AreFetchesWaiting() && GetTickCount() - gFetches.lastFailure >= kRetryMs) AskAgainForMissingFiles();
    AskForNext();
}

bool AreFetchesWaiting() {
    return gFetches.asked || !gFetches.waiting.empty();
}

bool IsFileAskedFor(const std::string& name) {
    return IsAsked(name) ||
           std::ranges::any_of(gFetches.waiting, [&](const Request& request) { return request.Is(name, true); });
}

void ForgetFetches() {
    gFetches = {};
    gFetches.ended = true;
}

bool HasServerFileArrived(const std::string& name) {
    return std::ranges::none_of(FilesThatBelongWith(ServerFileName(name)), IsOutstanding);
}

bool MayChangeServerFile(const std::string& name, HWND owner) {
    if (HasServerFileArrived(name)) return true;
    const std::string text = Translate("No change is possible until the server has sent %s.");
    MessageBox(owner, Format(text, FileTitle(name)), Translate("Save on the server"), MB_ICONEXCLAMATION);
    return false;
}

bool FetchAnew(const std::string& name) {
    RequestServerFile(name);
    ServeMessagesWhile([&] {
        AskForNext();
        FlushGatewaySocket();
        return gGatewayLoggedIn && (IsAsked(name) || IsWaiting(name));
    });
    return gGatewayLoggedIn;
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

// Ahead of all that has not been sent: until it is read, the vehicles' events are neither recorded nor shown as alarms.
void RequestEventManagement() {
    RequestServerFile(kEventManagementFile);
    std::ranges::stable_partition(
        gFetches.waiting, [&](const Request& request) { return request.sent || request.name == kEventManagementFile; });
}

void RequestSavedMessages() {
    RequestServerFile("SavedMessages.dat");
}

void RequestOrgAlertCircles() {
    RequestServerFile("orgAlerts.circle");
}
