// Puts the blocks of a fetched history together, and gives up when the server stays silent.
#include "gateway/files/history_fetch.h"

#include <deque>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/transfers.h"
#include "gateway/kept_work.h"
#include "gateway/session.h"
#include "model/track_tables.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"

namespace {

struct Request {
    std::string track;
    HistorySpan span;
    HistoryListener arrived;
    int vehicle = FindTrackByName(track, kGatewayTrack);
    DWORD lastNews = 0;
    FileAssembly file = {};
};

std::deque<Request> gRequests;  // the first has been asked for

void AskForFirst() {
    if (gRequests.empty()) return;
    Request& next = gRequests.front();
    next.lastNews = GetTickCount();
    const ByteWriter body = ByteWriter().Text(next.track, kNameField).U32(next.span.from).U32(next.span.to);
    SendPacket(Packet(PacketType::HistoryRequest, body));
}

void Finish(bool came) {
    Request request = std::move(gRequests.front());
    gRequests.pop_front();
    AskForFirst();
    // Its vehicle may have got another name meanwhile.
    if (IsTrack(request.vehicle)) request.span.fileName = TrackFileName(gTracks[request.vehicle].name, ".bin");
    request.arrived(request.span, came ? std::optional(request.file.Take()) : std::nullopt);
}

std::string NotArrivedText(const std::string& fileName) {
    return Format(Translate("%s did not arrive from the server"), fileName);
}

void GiveUp() {
    PostIncomingMessage(NotArrivedText(gRequests.front().span.fileName), kTransientMessage);
    Finish(false);
}

}  // namespace

void FetchHistory(const std::string& track, const HistorySpan& span, HistoryListener arrived) {
    gRequests.push_back({track, span, std::move(arrived)});
    if (gRequests.size() == 1) AskForFirst();
}

void ForgetHistoryRequests() {
    gRequests.clear();
}

void KeepHistoryRequests() {
    for (const Request& request : gRequests)
        KeepForReturn({.loss = NotArrivedText(request.span.fileName),
                       .giveBack = [request](int) { FetchHistory(request.track, request.span, request.arrived); }});
}

bool TakeHistoryBlock(const FileBlock& block) {
    if (gRequests.empty() || !EqualsNoCase(block.name, gRequests.front().span.fileName)) return false;
    gRequests.front().lastNews = GetTickCount();
    const FileAssembly::State state = gRequests.front().file.Add(block);
    if (state == FileAssembly::State::Damaged) GiveUp();
    if (state == FileAssembly::State::Complete) Finish(true);
    return true;
}

void HistoryTick() {
    if (!gRequests.empty() && GetTickCount() - gRequests.front().lastNews >= kFetchTimeoutMs) GiveUp();
}
