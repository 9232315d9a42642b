// Puts the blocks of a fetched history together, and gives up when the server stays silent.
#include "gateway/files/history_fetch.h"

#include <utility>

#include "base/scan.h"
#include "base/text.h"
#include "gateway/files/transfers.h"
#include "gateway/session.h"
#include "platform/clock.h"
#include "platform/resource.h"
#include "shell/view/operator_notes.h"

namespace {

struct Request {
    HistorySpan span;
    HistoryListener arrived;
    DWORD lastNews = GetTickCount();
    FileAssembly file = {};
};

std::optional<Request> gRequest;

void GiveUp() {
    const Request request = *std::exchange(gRequest, std::nullopt);
    PostIncomingMessage(Format(Translate("%s did not arrive from the server"), request.span.fileName),
                        kTransientMessage);
    request.arrived(request.span, std::nullopt);
}

}  // namespace

void FetchHistory(const std::string& track, const HistorySpan& span, HistoryListener arrived) {
    gRequest = Request{span, std::move(arrived)};
    SendPacket(Packet(PacketType::HistoryRequest, ByteWriter().Text(track, kNameField).U32(span.from).U32(span.to)));
}

void ForgetHistoryRequest() {
    gRequest.reset();
}

bool TakeHistoryBlock(const FileBlock& block) {
    if (!gRequest || !EqualsNoCase(block.name, gRequest->span.fileName)) return false;
    gRequest->lastNews = GetTickCount();
    const FileAssembly::State state = gRequest->file.Add(block);
    if (state == FileAssembly::State::Damaged) GiveUp();
    if (state != FileAssembly::State::Complete) return true;
    Request request = *std::exchange(gRequest, std::nullopt);
    request.arrived(request.span, request.file.Take());
    return true;
}

void HistoryTick() {
    if (gRequest && GetTickCount() - gRequest->lastNews >= kFetchTimeoutMs) GiveUp();
}
