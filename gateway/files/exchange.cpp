// One exchange after the other: the copies come, our change is put into them, and the result leaves.
#include "gateway/files/exchange.h"

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <random>
#include <set>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/merge.h"
#include "gateway/files/server_file_table.h"
#include "gateway/files/transfers.h"
#include "gateway/files/turns.h"
#include "gateway/files/unsent.h"
#include "gateway/link.h"
#include "gateway/server_files.h"
#include "model/login_steps.h"
#include "model/options.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/main_window/main_window.h"

namespace {

using Names = std::vector<std::string>;

// The merged files lie here until all are written; the mark tells that they are.
constexpr char kMergedFolder[] = "merged/", kMergedMark[] = "merged/complete~";
constexpr char kRegionNames[] = "alerts.nam";

struct Exchange {
    Names names;       // in the order of sending
    bool send = true;  // else our change waits for the operator, and only takes up theirs
    Disputes disputes = {};
    bool asking = false;
    DWORD postponed = 0;
    DWORD delay = 0;

    SharedFile File() const {
        const FileSyncEntry* row = FindServerFile(names.back());
        return {names.back(), row ? row->flags : uint8_t{}};
    }
    bool Holds(const std::string& name) const {
        return std::ranges::any_of(names, [&](const std::string& other) { return EqualsNoCase(other, name); });
    }
    bool IsDue() const { return !asking && GetTickCount() - postponed >= delay; }
};

struct RunningExchange : Exchange {
    bool ownTurn = false;
    bool contested = false;
    bool sending = false;
    DWORD lastNews = GetTickCount();
    std::map<std::string, FileAssembly> awaited = {};  // names in lower case
    std::map<std::string, std::string> theirs = {};
};

std::deque<Exchange> gWaiting;
std::optional<RunningExchange> gRunning;

std::string Content(const std::string& path) {
    return ReadWholeFile(path).value_or("");
}

bool WriteToMergedFolder(const std::string& name, const std::string& content) {
    CreateDirectory(kMergedFolder);
    return ReplaceFile(kMergedFolder + name, content, AccessToServerFile(name));
}

bool AnyUnsent(const Names& names) {
    return std::ranges::any_of(names, IsUnsent);
}

void Start(const Exchange& exchange) {
    gRunning = RunningExchange{exchange};
    gRunning->ownTurn = exchange.send && AnyUnsent(exchange.names);
    if (gRunning->ownTurn) BeginTurn(exchange.File());
    for (const std::string& name : exchange.names) {
        gRunning->awaited[ToLowerCase(name)];
        SendPacket(Packet(PacketType::FileRequest, ByteWriter().CString(name).U8(exchange.File().flags)));
    }
}

// False when the block belongs to no copy that was asked for here.
bool TakeServerCopy(const FileBlock& block) {
    const std::string key = ToLowerCase(block.name);
    if (!gRunning || !gRunning->awaited.contains(key)) return false;
    gRunning->lastNews = GetTickCount();
    FileAssembly& file = gRunning->awaited[key];
    const bool missing = block.flags & kNoSuchFile;
    const FileAssembly::State state = missing ? FileAssembly::State::Complete : file.Add(block);
    if (state == FileAssembly::State::Damaged) file = {};
    if (state != FileAssembly::State::Complete) return true;
    for (const std::string& name : gRunning->names)
        if (EqualsNoCase(name, key)) gRunning->theirs[name] = missing ? "" : file.Take();
    gRunning->awaited.erase(key);
    gRunning->contested |= IsTurnOfAnother(gRunning->File());  // the other copies may be older
    return true;
}

Exchange End(bool changed) {
    if (gRunning->ownTurn) EndTurn(changed);
    const Exchange exchange = *gRunning;
    gRunning.reset();
    return exchange;
}

void GiveUp() {
    if (gRunning->ownTurn) ReportNotStored(gRunning->names.back());
    End(false);
}

// Stations that wait for each other must not come back at the same moment.
void Postpone() {
    constexpr DWORD kShortest = 50, kSpread = 500;
    Exchange exchange = End(false);
    exchange.postponed = GetTickCount();
    exchange.delay = kShortest + std::random_device{}() % kSpread;
    gWaiting.push_back(exchange);
}

// Histories may have been archived there.
void EmptyMergedFolder() {
    DeleteFile(kMergedMark);
    for (const std::string& name : FindFiles(std::string(kMergedFolder) + "*"))
        if (IsKeptOnServer(name)) DeleteFile(kMergedFolder + name);
}

// On a full disk they can still be moved.
void PlaceMergedFiles() {
    for (const std::string& name : FindFiles(std::string(kMergedFolder) + "*")) {
        if (!IsExchangeableFile(name) || !IsKeptOnServer(name)) continue;
        const std::string content = Content(kMergedFolder + name);
        if (content.empty())
            DeleteFile(name);
        else if (!ReplaceFile(name, content, AccessToServerFile(name)))
            MoveFile(kMergedFolder + name, name);
    }
    EmptyMergedFolder();
}

// False when there is something to ask, or the disk is full.
bool MergeChange() {
    const auto& names = gRunning->names;
    for (const std::string& name : names)
        if (!IsUnsent(name)) NoteServerCopy(name, Content(name));
    const auto hasMerger = std::ranges::find_if(names, [](const std::string& name) { return MergerOf(name); });
    if (MergerOf(*hasMerger)(*hasMerger, {kBeforeFolder, "", kMergedFolder}, gRunning->disputes))
        return !gRunning->disputes.AreOpen();

    // One of the versions is damaged, or there is no room for the merged one, which is no longer than both.
    std::string all, both;
    for (const std::string& name : names) {
        all += gRunning->theirs[name];
        both += gRunning->theirs[name] + Content(name);
    }
    if (!WriteToMergedFolder(names.back(), both)) return false;
    const bool takeOurs = gRunning->disputes.TakeOurs(FileTitle(names.back()), all);
    if (gRunning->disputes.AreOpen()) return false;
    return std::ranges::all_of(names, [&](const std::string& name) {
        return WriteToMergedFolder(name, takeOurs ? Content(name) : gRunning->theirs[name]);
    });
}

void TakeMergedFiles() {
    const Names names = gRunning->names;
    ReplaceFile(kMergedMark, "");
    PlaceMergedFiles();
    for (const std::string& name : names)
        IsUnsent(name) ? NoteServerCopy(name, gRunning->theirs[name]) : NoteSameAsOnServer(name);
    for (const std::string& name : names) RunServerFileReader(name);
}

// Until the table has been replaced, the names of the regions in both must be there.
std::string NamesOfBoth(const std::string& theirs, const std::string& ours) {
    std::string both = theirs, line;
    std::set<std::string> known;
    for (std::string_view rest = theirs; ReadTextLine(rest, line);) known.insert(line.substr(0, line.find(',')));
    for (std::string_view rest = ours; ReadTextLine(rest, line);)
        if (!known.contains(line.substr(0, line.find(',')))) both += line + "\r\n";
    return both;
}

void SendFiles() {
    gRunning->sending = true;
    const uint8_t flags = gRunning->File().flags;
    for (const std::string& name : gRunning->names) {
        const std::string content = Content(name), &theirs = gRunning->theirs[name];
        const std::string both = name == kRegionNames ? NamesOfBoth(theirs, content) : content;
        if (both != theirs) SendFile(name, flags, both, both == content);
    }
    for (const std::string& name : gRunning->names) {
        const std::string content = Content(name), &theirs = gRunning->theirs[name];
        if (content == theirs)
            NoteServerCopy(name, content);
        else if (name == kRegionNames && NamesOfBoth(theirs, content) != content)
            SendFile(name, flags, content, true);
    }
}

void AskAboutDisputes() {
    Exchange& exchange = gWaiting.emplace_back(End(false));
    exchange.asking = true;
    const std::string file = exchange.names.back();
    const std::string text =
        Format(Translate("Another station has changed %s too. Put your version in the place of theirs?"),
               FileTitle(file)) +
        exchange.disputes.List();
    const int answer =
        MessageBox(gMainWindow, text, Translate("Save on the server"), MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2);
    // The log-in may have ended meanwhile.
    const auto asked =
        std::ranges::find_if(gWaiting, [&](const Exchange& other) { return other.asking && other.Holds(file); });
    if (asked == gWaiting.end()) return;
    if (answer == 0) return (void)gWaiting.erase(asked);
    asked->disputes.Settle(answer == IDYES);
    asked->asking = false;
}

void Compare() {
    RunSteps<SaveWorkStep>();  // what the operator has deleted need not be in the files yet
    // The server has stored these, but the line was lost before it could say so. That is nobody else's change.
    for (const auto& [name, theirs] : gRunning->theirs)
        if (SentCopy(name) == theirs) NoteServerCopy(name, theirs);
    const Names names = gRunning->names;
    const bool changed = AnyUnsent(names);
    if (changed && gRunning->send && !gRunning->ownTurn) return Postpone();
    const auto serverHas = [&](const std::string& folderOfUnsent) {
        return std::ranges::all_of(names, [&](const std::string& name) {
            return gRunning->theirs[name] == Content(IsUnsent(name) ? folderOfUnsent + name : name);
        });
    };
    const bool isSame = serverHas("");
    const bool onlyOursChanged = changed && serverHas(kBeforeFolder);
    if (!isSame && !onlyOursChanged) {
        EmptyMergedFolder();
        for (const std::string& name : names)
            if (!WriteToMergedFolder(name, gRunning->theirs[name])) return GiveUp();
        if (changed && !MergeChange()) {
            if (gRunning->send && gRunning->disputes.AreOpen()) return AskAboutDisputes();
            return GiveUp();
        }
        TakeMergedFiles();
    }
    if (gRunning->ownTurn)
        SendFiles();
    else
        End(false);
}

// While the server has a part of a set only, the others here must stay as well: each is of no use without the rest.
void ConfirmTogether() {
    const auto& names = gRunning->names;
    if (std::ranges::all_of(names, [](const std::string& name) {
            return !SentCopy(name) && Content(kBeforeFolder + name) == Content(name);
        }))
        std::ranges::for_each(names, ConfirmSent);
}

void Advance() {
    if (!gRunning->awaited.empty()) {
        if (GetTickCount() - gRunning->lastNews >= kFetchTimeoutMs) GiveUp();
        return;
    }
    if (!gRunning->sending) gRunning->contested ? Postpone() : Compare();
    if (!gRunning || !gRunning->sending || std::ranges::any_of(gRunning->names, IsFileBeingSent)) return;
    ConfirmTogether();
    End(true);
}

void StartNext() {
    const auto next = std::ranges::find_if(gWaiting, [](const Exchange& exchange) {
        return exchange.IsDue() && !IsTurnOfAnother(exchange.File()) &&
               std::ranges::none_of(exchange.names, IsFileAskedFor);
    });
    if (next == gWaiting.end()) return;
    const Exchange exchange = *next;
    gWaiting.erase(next);
    Start(exchange);
}

}  // namespace

void ExchangeFile(const std::string& name, bool send) {
    const auto waiting = std::ranges::find_if(gWaiting, [&](const Exchange& exchange) { return exchange.Holds(name); });
    if (waiting == gWaiting.end())
        gWaiting.push_back({FilesThatBelongWith(name), send});
    else
        waiting->send |= send;
}

// How an operator has set up his own view is nothing that his next station need follow at once.
void RefreshServerFile(const std::string& name) {
    const FileSyncEntry* row = FindServerFile(name);
    const bool isUsed = IsExchangeableFile(name) && (FileExists(name) || (row && row->atLogin));
    const bool isOwn = StaysBetweenLogins(name) && !IsUnsent(name) && Content(name) != Content(kBeforeFolder + name);
    if (isUsed && !isOwn && IsSharedFile(name) && HasServerFileArrived(name) && !EqualsNoCase(name, kSettingsFile))
        ExchangeFile(name, false);
}

bool IsUploadQueued(const std::string& name) {
    const auto holds = [&](const Exchange& exchange) { return exchange.send && exchange.Holds(name); };
    return IsLastStateBeingSent(name) || (gRunning && !gRunning->sending && holds(*gRunning)) ||
           std::ranges::any_of(gWaiting, holds);
}

bool AreUploadsWaiting() {
    return !FilesBeingSent().empty() || (gRunning && gRunning->send) || std::ranges::any_of(gWaiting, &Exchange::send);
}

void HandleFileBlock(std::string_view packet) {
    const FileBlock block = ParseFileBlock(packet);
    if (!TakeServerCopy(block)) TakeFetchedBlock(block);
}

void ExchangeTick() {
    if (gRunning) gRunning->contested |= HasLostTurn();
    TurnTick();
    if (gRunning) Advance();
    if (!gRunning) StartNext();
}

void ForgetExchanges() {
    gWaiting.clear();
    gRunning.reset();
    ForgetTurns();
}

void FinishExchange() {
    if (FileExists(kMergedMark)) PlaceMergedFiles();
}
