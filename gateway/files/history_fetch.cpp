// Puts the blocks of a fetched history together, and gives up when the server stays silent.
#include "gateway/files/history_fetch.h"

#include <deque>
#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/transfers.h"
#include "gateway/link.h"
#include "model/login_state.h"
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
    std::optional<std::string> reserve = {};  // may be the answer to an earlier request

    bool IsAnsweredBy(const FileBlock& block) const {
        return EqualsNoCase(block.name, track + ".bin") || EqualsNoCase(block.name, span.fileName);
    }
};

std::deque<Request> gRequests;  // the first has been asked for

// Given up, but the server may answer them yet. Its answers name the vehicle, not the span that was asked for.
std::deque<Request> gOverdue;

// Not before the server has announced its vehicles: until then their names here may not be those that it knows.
void AskForFirst() {
    if (gRequests.empty() || !gGatewayTracksReady) return;
    Request& next = gRequests.front();
    next.lastNews = GetTickCount();
    if (IsTrack(next.vehicle)) next.track = gTracks[next.vehicle].name;
    const ByteWriter body = ByteWriter().Text(next.track, kNameField).U32(next.span.from).U32(next.span.to);
    SendPacket(Packet(PacketType::HistoryRequest, body));
}

void Finish(const std::optional<std::string>& fixes) {
    Request request = std::move(gRequests.front());
    gRequests.pop_front();
    AskForFirst();
    // Its vehicle may have got another name meanwhile.
    if (IsTrack(request.vehicle)) request.span.fileName = TrackFileName(gTracks[request.vehicle].name, ".bin");
    request.arrived(request.span, fixes);
}

std::string NotArrivedText(const std::string& fileName) {
    return Format(Translate("The server has not sent %s"), fileName);
}

void GiveUp() {
    PostMainWindowText(NotArrivedText(gRequests.front().span.fileName), kFailureMessage);
    Finish({});
}

}  // namespace

void FetchHistory(const std::string& track, const HistorySpan& span, HistoryListener arrived) {
    gRequests.push_back({track, span, std::move(arrived)});
    if (gRequests.size() == 1) AskForFirst();
}

void ForgetHistoryRequests() {
    gRequests.clear();
    gOverdue.clear();
}

void RepeatHistoryRequests() {
    gOverdue.clear();
    if (!gRequests.empty()) gRequests.front().file = {};
    AskForFirst();
}

std::vector<std::string> MissingHistories() {
    std::vector<std::string> lines;
    for (const Request& request : gRequests) lines.push_back(NotArrivedText(request.span.fileName));
    return lines;
}

bool TakeHistoryBlock(const FileBlock& block) {
    constexpr DWORD kLongestDelayMs = 10 * kFetchTimeoutMs;
    std::erase_if(gOverdue, [](const Request& old) { return GetTickCount() - old.lastNews > kLongestDelayMs; });
    const auto old =
        std::ranges::find_if(gOverdue, [&](const Request& request) { return request.IsAnsweredBy(block); });
    const bool mayBeOld = old != gOverdue.end(), isLast = block.flags & kLastBlock;
    if (gRequests.empty() || !gRequests.front().IsAnsweredBy(block)) {
        if (mayBeOld && isLast) gOverdue.erase(old);
        return false;
    }

    Request& request = gRequests.front();
    request.lastNews = GetTickCount();
    const FileAssembly::State state = request.file.Add(block);
    if (state == FileAssembly::State::Damaged && mayBeOld) {  // its beginning came before it was given up
        if (isLast) gOverdue.erase(old);
    } else if (state == FileAssembly::State::Damaged) {
        GiveUp();
    } else if (state == FileAssembly::State::Complete) {
        const std::string fixes = request.file.Take();
        if (mayBeOld && (old->span.from > request.span.from || old->span.to < request.span.to)) {
            request.reserve = fixes;  // until a second answer comes, or none
            gOverdue.erase(old);
        } else {
            if (mayBeOld) old->span = request.span;  // one of the two is still to come
            Finish(fixes);
        }
    }
    return true;
}

void HistoryTick() {
    if (!gGatewayTracksReady || gRequests.empty()) return;
    if (GetTickCount() - gRequests.front().lastNews < kFetchTimeoutMs) return;
    if (const auto reserve = gRequests.front().reserve) return Finish(reserve);
    gOverdue.push_back(gRequests.front());
    GiveUp();
}
