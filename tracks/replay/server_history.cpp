// Fetches a span of a vehicle's past, merges it with what was recorded here, and opens history tracks.
#include "tracks/replay/server_history.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/transfers.h"
#include "gateway/session.h"
#include "model/login_state.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/resource.h"
#include "shell/view/map_view.h"
#include "shell/view/messages.h"
#include "tracks/history/files.h"
#include "tracks/history/search.h"
#include "tracks/list/list.h"
#include "tracks/replay/replay.h"

namespace {

struct Request {
    std::string fileName;
    uint32_t from = 0;
    uint32_t to = 0;
    DWORD lastNews = GetTickCount();
    FileAssembly file = {};

    bool Spans(const PositionFix& fix) const { return fix.time >= from && fix.time <= to; }
};

std::optional<Request> gRequest;

std::vector<PositionFix> ParseFixes(std::string_view bytes) {
    std::vector<PositionFix> fixes;
    for (ByteReader reader(bytes); reader.Remaining() >= sizeof(PositionFix);)
        fixes.push_back({reader.U32(), reader.I32(), reader.I32()});
    return fixes;
}

// The server's fixes inside the span, the local ones outside it.
bool Merge(const Request& request, std::string_view fetched) {
    std::vector<PositionFix> fixes = ParseFixes(fetched);
    std::erase_if(fixes, [&](const PositionFix& fix) { return !request.Spans(fix); });
    if (fixes.empty()) return true;

    ReleaseHistoryFile(request.fileName);
    const std::optional<std::string> local = ReadWholeFile(request.fileName);
    if (!local && FileExists(request.fileName)) return false;
    for (const PositionFix& fix : ParseFixes(local.value_or("")))
        if (!request.Spans(fix)) fixes.push_back(fix);
    std::ranges::stable_sort(fixes, {}, &PositionFix::time);
    return ReplaceFile(request.fileName,
                       {reinterpret_cast<const char*>(fixes.data()), fixes.size() * sizeof(PositionFix)});
}

void GiveUp() {
    PostIncomingMessage(Format(Translate("%s did not arrive from the server"), gRequest->fileName), kTransientMessage);
    gRequest.reset();
    if (gHistoryDialog) PostMessage(gHistoryDialog, kHistoryArrivedMessage, false, 0);
}

// A history entry looks like its vehicle and falls under the same filters.
void TakeOverLooks(int entry, int live) {
    gTracks[entry].color = gTracks[live].color;
    gTracks[entry].symbol = gTracks[live].symbol;
    gTracks[entry].territoryId = gTracks[live].territoryId;
    gTracks[entry].truckTypeId = gTracks[live].truckTypeId;
    gTrackActivity[entry].linkState = gTrackActivity[live].linkState;
}

void AddHistoryEntries() {
    for (int live = 0, count = gTrackCount; live < count; ++live) {
        if (gTracks[live].kind == kHistoryTrack) continue;
        const std::string name = gTracks[live].name;
        int entry = FindTrackByName(name, kHistoryTrack);
        if (entry < 0) {
            entry = CreateTrack(name, kHistoryTrack);
            if (entry < 0) return;
            gTrackActivity[entry].sourcePort = kGatewaySource;
            gTrackActivity[entry].speed = 1.0;
        }
        TakeOverLooks(entry, live);
        gTrackActivity[entry].lineState = kOffLine;
    }
}

void OpenHistoryTrack(const std::string& name) {
    EnterHistoryView();
    const int entry = AddTrack(name, kHistoryTrack, kGatewaySource);
    if (entry < 0) return;
    if (const int live = FindTrackByName(name, kGatewayTrack); live >= 0) TakeOverLooks(entry, live);
    if (gTrackActivity[entry].IsActive()) gTrackActivity[entry].lineState = kOnLine;
    SetupTrackPlayback(gTrackReplayDialog, entry);
    RefillTrackList();
    SelectTrackInList(entry);
    if (const auto first = HistoryFile(name).Read(std::max(0, gTrackActivity[entry].historyStart));
        first && !first->IsNull())
        RecentreMap(first->latitude, first->longitude);
}

}  // namespace

void RequestTrackHistory(const std::string& name, uint32_t from, uint32_t to) {
    const std::string fileName = TrackFileName(name, ".bin");
    if (!gGatewayLoggedIn || fileName.empty()) return;
    gRequest = Request{fileName, from, std::min(to, CurrentUnixTime())};
    SendPacket(Packet(PacketType::HistoryRequest, ByteWriter().Text(name, kNameField).U32(from).U32(gRequest->to)));
}

bool TakeHistoryBlock(const FileBlock& block) {
    if (!gRequest || !EqualsNoCase(block.name, gRequest->fileName)) return false;
    gRequest->lastNews = GetTickCount();
    const FileAssembly::State state = gRequest->file.Add(block);
    if (state == FileAssembly::State::Damaged) GiveUp();
    if (state != FileAssembly::State::Complete) return true;

    Request request = *std::exchange(gRequest, std::nullopt);
    if (!Merge(request, request.file.Take()))
        PostIncomingMessage(Format(Translate("%s could not be written"), request.fileName), kTransientMessage);
    if (gHistoryDialog)
        PostMessage(gHistoryDialog, kHistoryArrivedMessage, true, 0);
    else if (FileExists(request.fileName) &&
             !PrepareReplay(WithoutExtension(request.fileName), request.from, request.to))
        ShowFetchedHistory(request.fileName);
    return true;
}

void ForgetHistoryRequest() {
    gRequest.reset();
}

void HistoryTick() {
    if (gRequest && GetTickCount() - gRequest->lastNews >= kFetchTimeoutMs) GiveUp();
}

void ShowFetchedHistory(const std::string& fileName) {
    if (fileName.find('.') != std::string::npos) return OpenHistoryTrack(WithoutExtension(FileNamePart(fileName)));
    AddHistoryEntries();
    InvalidateTrackList();
}
